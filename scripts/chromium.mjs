// Finds the browser that opens the studio's window.
import { accessSync, constants } from 'node:fs';
import path from 'node:path';

const names = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'microsoft-edge', 'microsoft-edge-stable'];
const places = {
  darwin: [
    '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome',
    '/Applications/Chromium.app/Contents/MacOS/Chromium',
    '/Applications/Microsoft Edge.app/Contents/MacOS/Microsoft Edge',
  ],
  win32: ['ProgramFiles', 'ProgramFiles(x86)', 'LocalAppData'].flatMap(folder =>
    ['Google\\Chrome\\Application\\chrome.exe', 'Chromium\\Application\\chrome.exe', 'Microsoft\\Edge\\Application\\msedge.exe'].map(file =>
      path.join(process.env[folder] ?? 'C:\\', file),
    ),
  ),
};

/** The full path of an installed Chromium, Chrome or Edge, or null. `TINTENKATE_CHROMIUM` names one directly. */
export function chromiumPath() {
  const folders = (process.env.PATH ?? '').split(path.delimiter);
  const candidates = [
    process.env.TINTENKATE_CHROMIUM,
    ...(places[process.platform] ?? []),
    ...names.flatMap(name => folders.map(folder => path.join(folder, name))),
  ];
  return candidates.find(isExecutable) ?? null;
}

function isExecutable(file) {
  if (!file) return false;
  try {
    accessSync(file, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}

/** Chromium prepares these pages of its address bar for every window, also for one without, and that costs seconds of processor time. */
export const addressBarFeatures = ['WebUIOmniboxPopup', 'WebUIOmniboxAimPopup', 'WebUIOmniboxFullPopup', 'PreloadTopChromeWebUI'];

// Only the last `--disable-features` counts, so what the test runner relies on has to be named again.
const disturbingFeatures = [
  'AvoidUnnecessaryBeforeUnloadCheckSync',
  'AvoidCorsURLLoaderRestartOnRedirect',
  'DestroyProfileOnBrowserClose',
  'HttpsUpgrades',
  'HttpsFirstBalancedModeAutoEnable',
  'LensOverlay',
  'MediaRouter',
  'NetworkTimeServiceQuerying',
  'OptimizationHints',
  'PaintHolding',
  'SuppressFullscreenFromUnfocusedView',
  'ThirdPartyStoragePartitioning',
  'Translate',
];

/** How journeys and the bench start their browser. */
export function launchOptions() {
  return { executablePath: chromiumPath() ?? undefined, args: [`--disable-features=${[...addressBarFeatures, ...disturbingFeatures]}`] };
}
