/** A code for signing in somewhere, which came by e-mail. */
export type OneTimeCode = {
  id: string;
  /** Who it is from. */
  company: string;
  code: string;
  sender: string;
  expiresAt: string;
  /** A newer one came after it. */
  replaced: boolean;
};

/** GET /codes, and the answer of every change of them. */
export type OneTimeCodes = {
  codes: OneTimeCode[];
  /** The person's choice: clearing a code also deletes its e-mail. */
  eraseOnClear?: boolean;
};
