/**
 * A process beside the server, for what would cost the server its memory or its answers. It is there while there is something to
 * do, and for a minute after that. When the server is gone, it hears of it as `disconnect`.
 */
import { type ChildProcess, fork } from 'node:child_process';
import { constants, setPriority } from 'node:os';
import { MINUTE_MS } from '#shared/vocabulary/durations.ts';

export type Helper<Order> = {
  order: (one: Order) => void;
  /** Everything is done: from now on, it keeps nobody from ending. */
  rest: () => void;
};

type Contact<Told> = {
  hear: (told: Told) => void;
  /** It ended without being told to: what it had to do is not done. */
  whenLost: () => void;
  settings?: Readonly<Record<string, string>>;
  /** What it does can wait while others want the computer. */
  isPatient?: boolean;
};

export function helperProcess<Order extends object, Told>(
  file: URL,
  { hear, whenLost, settings, isPatient = false }: Contact<Told>,
): Helper<Order> {
  let helper: ChildProcess | undefined;
  let resting: NodeJS.Timeout | undefined;
  const start = () => {
    const { PATH, NODE_COMPILE_CACHE } = process.env;
    const started = fork(file, [], {
      // It finds nothing of ours there, neither settings nor secrets.
      env: { PATH, NODE_COMPILE_CACHE, ...settings },
      execArgv: [],
      serialization: 'advanced',
      stdio: ['ignore', 'ignore', 'inherit', 'ipc'],
    });
    // What could not be started has no number.
    if (isPatient && started.pid !== undefined) {
      setPriority(started.pid, constants.priority.PRIORITY_BELOW_NORMAL);
    }
    const leave = () => {
      if (helper !== started) return;
      helper = undefined;
      whenLost();
    };
    started.on('message', hear);
    started.on('error', leave);
    started.on('exit', leave);
    return started;
  };
  return {
    order(one) {
      clearTimeout(resting);
      helper ??= start();
      helper.ref();
      helper.channel?.ref();
      helper.send(one);
    },
    rest() {
      clearTimeout(resting);
      helper?.unref();
      helper?.channel?.unref();
      resting = setTimeout(() => {
        const ending = helper;
        helper = undefined;
        if (ending?.connected) ending.disconnect();
      }, MINUTE_MS).unref();
    },
  };
}
