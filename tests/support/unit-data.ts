import { rmSync } from 'node:fs';

/** Removes the files that the server's unit tests stored. */
export default () => () => rmSync('.cache/unit-data', { recursive: true, force: true });
