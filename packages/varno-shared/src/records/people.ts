/** One person of the organization, as lists and pickers show them. */
export type Person = {
  membershipId: string;
  name: string;
  guest: boolean;
  /** They can be given tickets, since they may answer them. */
  worksWithTickets: boolean;
};

/** Someone of the organization, where a record names them. */
export type NamedPerson = { membershipId: string; name: string };

/** GET /pictures: who has a profile picture, and a text that changes with the picture. */
export type PictureVersion = { membershipId: string; v: string };

/** GET /me/nickname */
export type MyNickname = { nickname: string | null };

/** GET /team/nicknames */
export type TeamNickname = { membershipId: string; nickname: string };
