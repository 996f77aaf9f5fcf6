interface BuildInfo {
  version: string;
  commit: string;
  /** ISO 8601, '' when unknown */
  builtAt: string;
}

export const BUILD_INFO: BuildInfo = import.meta.env.VREL_BUILD_INFO ?? { version: 'dev', commit: 'dev', builtAt: '' };

export const formatBuildLabel = (info: BuildInfo = BUILD_INFO) => `${info.version} (${info.commit})`;

/** Whether the native shell's version is that of this web build; test builds of the shell carry a suffix. */
export const isSameAppVersion = (shellVersion: string, webVersion: string) =>
  shellVersion.replace(/-(proto|dev)$/, '') === webVersion;

export function copyrightYear(builtAt: string = BUILD_INFO.builtAt): number {
  const built = new Date(builtAt);
  return (Number.isNaN(built.getTime()) ? new Date() : built).getFullYear();
}
