import { existsSync } from 'node:fs';
import { homedir } from 'node:os';
import { delimiter, join } from 'node:path';
import { packedChromium } from './packed-chromium.mjs';

export const NO_CHROMIUM =
  'No browser found. Install Chrome, Edge or Chromium (on Debian: apt install chromium), or set CHROMIUM to its path.';

/** It draws without a graphics card and calls nobody. */
const args = [
  '--enable-unsafe-swiftshader',
  '--disable-quic',
  '--no-first-run',
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-sync',
];

const within = (folders, files) => files.flatMap((file) => folders.map((folder) => join(folder, file)));

function usualPlaces() {
  const { PATH = '', PROGRAMFILES, LOCALAPPDATA } = process.env;
  if (process.platform === 'win32') {
    const folders = [PROGRAMFILES, process.env['PROGRAMFILES(X86)'], LOCALAPPDATA].filter(Boolean);
    return within(folders, ['Google/Chrome/Application/chrome.exe', 'Microsoft/Edge/Application/msedge.exe']);
  }
  const onPath = within(PATH.split(delimiter), ['chromium', 'chromium-browser', 'google-chrome', 'microsoft-edge']);
  if (process.platform !== 'darwin') return onPath;
  const apps = ['Google Chrome', 'Microsoft Edge', 'Chromium'].map((name) => `${name}.app/Contents/MacOS/${name}`);
  return [...within(['/Applications', join(homedir(), 'Applications')], apps), ...onPath];
}

/** The browser that plays the built page: the setting CHROMIUM, else one that is installed, else the packed one. */
export function findChromium() {
  const executablePath = process.env.CHROMIUM || usualPlaces().find((file) => existsSync(file));
  const found = executablePath ? { executablePath } : packedChromium();
  return found && { ...found, args };
}
