/** Who is picked from the start when the next group is made from the list of groups: user IDs. */
let preselected: readonly string[] = [];

export function setPreselectedGroups(userIDs: readonly string[]): void {
  preselected = [...userIDs];
}

export const peekPreselectedGroups = (): readonly string[] => preselected;

export const clearPreselectedGroups = (): void => setPreselectedGroups([]);
