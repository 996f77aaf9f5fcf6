export interface AppLogoMarkProps {
  /** side in pixels */
  size?: number;
  className?: string;
}

export function AppLogoMark(_props: AppLogoMarkProps) {
  return null;
}
