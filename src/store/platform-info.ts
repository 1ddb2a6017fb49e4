export interface PlatformInfo {
  apple: boolean;
  /** Runs as an installed app, without the browser's own bars. */
  standalone: boolean;
}

/** What is read of the browser's navigator. */
export interface NavigatorInfo {
  userAgent: string;
  platform: string;
  maxTouchPoints: number;
  /** Safari's own flag. */
  standalone?: boolean;
}

export function platformInfo(
  navigator: NavigatorInfo,
  matchMedia: (query: string) => { matches: boolean },
): PlatformInfo {
  return {
    // Tablets of this maker present themselves as its desktops.
    apple:
      /iphone|ipad|ipod/i.test(navigator.userAgent) ||
      (navigator.platform === 'MacIntel' && navigator.maxTouchPoints > 1),
    standalone:
      navigator.standalone === true ||
      matchMedia('(display-mode: standalone)').matches ||
      matchMedia('(display-mode: fullscreen)').matches,
  };
}
