/** Thrown wherever a request cannot be met; the page shows the message as it stands. */
export class Refusal extends Error {
  readonly status: number;
  readonly code: string;
  /** Paths of the fields that were wrong, keys and indexes joined by dots. */
  readonly paths: readonly string[];

  constructor(status: number, code: string, message: string, paths: readonly string[] = []) {
    super(message);
    this.status = status;
    this.code = code;
    this.paths = paths;
  }
}

/** Also for what exists but must not be known to exist. */
export const notFound = (message = 'That is not here any more.') => new Refusal(404, 'not_found', message);

export const forbidden = (message = 'You are not allowed to do that.', paths: readonly string[] = []) =>
  new Refusal(403, 'forbidden', message, paths);
