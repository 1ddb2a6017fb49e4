/** What is read of the browser's navigator. */
interface PlatformHints {
  userAgent?: string;
  platform?: string;
  maxTouchPoints?: number;
  userAgentData?: { mobile?: boolean };
}

/** `coarse`: the primary pointer is a finger. */
export function isMobileDevice(platform: PlatformHints, coarse = false): boolean {
  if (platform.userAgentData?.mobile === true) return true;
  if (/android|iphone|ipad|ipod/i.test(platform.userAgent ?? '')) return true;
  // A tablet that presents itself as a desktop.
  return coarse && platform.platform === 'MacIntel' && (platform.maxTouchPoints ?? 0) > 1;
}
