const guestEmailPattern = /^[^\s@]+@[^\s@]+\.[^\s@]+$/;

/** Whether what was typed can only be an address. */
export const isGuestEmail = (typed: string): boolean => guestEmailPattern.test(typed.trim());
