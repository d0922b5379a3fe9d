/** The pages that a guest of an organization may open. */
export const GUEST_PAGE_PATHS =
  /^\/app(\/(home|you|search|notifications|appearance|language|share|new-organization|chat\/[^/]+))?\/?$/;
