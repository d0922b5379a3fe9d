/** Signing in, and connecting a mailbox, through the system's browser. */

/** Whether the link ended a waiting sign-in or mailbox connect. */
export function takeAuthLink(_link: string): boolean {
  return false;
}
