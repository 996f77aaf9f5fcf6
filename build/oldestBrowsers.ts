/** The app works from these on. Syntax and styles are built for them; `phones` names most of what else they lack. */
export const OLDEST_BROWSERS = ['chrome105', 'safari16.0'];
