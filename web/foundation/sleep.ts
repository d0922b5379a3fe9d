/** Without `ms`, everything else that waits for its turn gets it. */
export const sleep = (ms = 0): Promise<void> =>
  new Promise((resolve) => {
    setTimeout(resolve, ms);
  });
