/** Written by `build/openSourcePackages.ts`. */
declare module 'virtual:open-source-packages' {
  // Only the compiler reads this shape; `buildLicensesSections` prints all three fields.
  const packages: { name: string; version: string; license: string }[];
  export default packages;
}
