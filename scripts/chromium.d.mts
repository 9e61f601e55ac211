/** The full path of an installed Chromium, Chrome or Edge, or null. `TINTENKATE_CHROMIUM` names one directly. */
export function chromiumPath(): string | null;
export const addressBarFeatures: string[];
export function launchOptions(): { executablePath: string | undefined; args: string[] };
