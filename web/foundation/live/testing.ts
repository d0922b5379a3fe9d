/** In place of the browser's `EventSource`: tests decide what becomes of each stream. */
export class MadeUpStream extends EventTarget {
  static readonly CLOSED = 2;
  static all: MadeUpStream[] = [];
  readyState = 0;
  onopen = () => {};
  onerror = () => {};
  readonly path: string;
  constructor(path: string) {
    super();
    this.path = path;
    MadeUpStream.all.push(this);
  }
  open() {
    this.readyState = 1;
    this.onopen();
  }
  tell(name: string, data = '', lastEventId = '') {
    this.dispatchEvent(Object.assign(new Event(name), { data, lastEventId }));
  }
  /** The connection was lost: the browser tries again by itself, unless the server refused. */
  fail(refused: boolean) {
    this.readyState = refused ? 2 : 0;
    this.onerror();
  }
  close() {
    this.readyState = 2;
  }
}

export const lastStream = (): MadeUpStream => MadeUpStream.all.at(-1) ?? new MadeUpStream('');
