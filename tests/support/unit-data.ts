import { rmSync } from 'node:fs';

/** A folder for what the server's unit tests store, which goes with their run. Others may run at the same time. */
export default () => {
  const folder = `.cache/unit-data/${process.pid}`;
  process.env.VARNO_UNIT_DATA = folder;
  return () => rmSync(folder, { recursive: true, force: true });
};
