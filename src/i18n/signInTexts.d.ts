/** Written by the build: what the sign-in screens say, of the whole packs. */
declare module 'virtual:sign-in-texts/*' {
  export const translation: import('i18next').ResourceKey;
  export const mobile: import('i18next').ResourceKey;
}
