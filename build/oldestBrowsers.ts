/** The app works from these on: syntax and styles are built for them, and `phones` checks that the code asks for no more. */
export const OLDEST_BROWSERS = ['chrome105', 'safari16.0'];
