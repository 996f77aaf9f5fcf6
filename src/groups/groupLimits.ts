/* All in graphemes. */

export const GROUP_NAME_MAX = 40;
/** the name that a member chooses in one group */
export const GROUP_NICKNAME_MAX = 16;
export const GROUP_NOTICE_MAX = 300;
