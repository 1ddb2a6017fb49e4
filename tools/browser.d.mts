/** What Playwright needs to start the browser. */
export interface ChromiumLaunch {
  executablePath: string;
  args: string[];
  env?: Record<string, string | undefined>;
}

export declare function findChromium(): ChromiumLaunch | undefined;
export declare const NO_CHROMIUM: string;
