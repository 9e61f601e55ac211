import type { Plugin } from 'vite';

export function collectNotices(): Plugin;
export function writeNotices(file: string, root: string, copied: readonly string[]): void;
