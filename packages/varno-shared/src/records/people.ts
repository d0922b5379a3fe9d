/** One person of the organization, as lists and pickers show them. */
export type Person = { membershipId: string; name: string; guest: boolean };
