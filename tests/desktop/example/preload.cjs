/**
 * Gives the page `example`, which passes calls to the main process, keeps the news it sends, and
 * shows how errors and callbacks cross the bridge.
 */
const { contextBridge, ipcRenderer } = require('electron');

const news = [];
ipcRenderer.on('news', (_event, item) => news.push(item));

contextBridge.exposeInMainWorld('example', {
  ask: (value) => ipcRenderer.invoke('ask', value),
  askAtOnce: (value) => ipcRenderer.sendSync('ask-at-once', value),
  seen: () => ipcRenderer.invoke('seen'),
  news: () => news,
  fail: async () => {
    throw new Error('refused');
  },
  callBack: (listener) => listener('called'),
});
