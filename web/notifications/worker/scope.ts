/** What a push worker finds around it, as far as ours uses it. The types of pages know nothing of workers. */
export type WorkerScope = {
  addEventListener: <Name extends keyof WorkerEvents>(
    type: Name,
    listener: (event: WorkerEvents[Name]) => void,
  ) => void;
  importScripts: (...paths: string[]) => void;
  skipWaiting: () => Promise<void>;
  registration: Pick<ServiceWorkerRegistration, 'showNotification'>;
  clients: {
    claim: () => Promise<void>;
    matchAll: (which: { type: 'window'; includeUncontrolled: boolean }) => Promise<readonly WindowClient[]>;
    openWindow: (address: string) => Promise<WindowClient | null>;
  };
};

export type WindowClient = {
  url: string;
  focus?: () => Promise<WindowClient>;
  postMessage: (message: unknown) => void;
};

type Extendable = { waitUntil: (work: Promise<unknown>) => void };
type WorkerEvents = {
  install: Extendable;
  activate: Extendable;
  push: Extendable & { data: { json: () => unknown } | null };
  notificationclick: Extendable & { notification: Pick<Notification, 'close' | 'data'> };
};
