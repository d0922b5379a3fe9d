/** The page's side of the bridge. */
import { contextBridge, ipcRenderer } from 'electron';

let navigate: ((path: string) => void) | undefined;
const waiting: string[] = [];

ipcRenderer.on('varno:open', (_event, path: string) => {
  if (navigate) navigate(path);
  else waiting.push(path);
});

const PLATFORMS: Partial<Record<string, string>> = { darwin: 'mac', win32: 'windows' };

contextBridge.exposeInMainWorld('varnoDesktop', {
  platform: PLATFORMS[process.platform] ?? 'linux',
  notify: (push: unknown) => ipcRenderer.send('varno:notify', push),
  setBadge: (count: number) => ipcRenderer.send('varno:badge', count),
  onOpen: (open: (path: string) => void) => {
    navigate = open;
    for (const path of waiting.splice(0)) open(path);
  },
});
