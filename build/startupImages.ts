/** Phones whose start from the home screen shows a picture of our own: CSS width, CSS height, pixel ratio. */
export const STARTUP_DEVICES = [
  [440, 956, 3],
  [430, 932, 3],
  [402, 874, 3],
  [393, 852, 3],
  [428, 926, 3],
  [390, 844, 3],
  [375, 812, 3],
  [414, 896, 3],
  [414, 896, 2],
  [414, 736, 3],
  [375, 667, 2],
  [320, 568, 2],
] as const;

export const startupImageName = (width: number, height: number, ratio: number, dark: boolean) =>
  `splash/mobile/startup-${dark ? 'dark-' : ''}${width * ratio}x${height * ratio}.png`;

export const startupImageLinks = (): string =>
  STARTUP_DEVICES.flatMap(([width, height, ratio]) =>
    [false, true].map((dark) => {
      const device = `(device-width: ${width}px) and (device-height: ${height}px) and (-webkit-device-pixel-ratio: ${ratio}) and (orientation: portrait)`;
      const media = dark ? `${device} and (prefers-color-scheme: dark)` : device;
      return `<link rel="apple-touch-startup-image" media="${media}" href="./${startupImageName(width, height, ratio, dark)}">`;
    }),
  ).join('\n');
