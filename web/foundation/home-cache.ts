const PREFIX = 'varno.home.';

/** Forgets the conversations that this device kept of every organization. */
export function wipeHomeCache(): void {
  try {
    for (const key of Object.keys(localStorage)) {
      if (key.startsWith(PREFIX)) localStorage.removeItem(key);
    }
  } catch {
    // Without storage nothing was kept.
  }
}
