export function ensureUtf8(env?: NodeJS.ProcessEnv): void;
