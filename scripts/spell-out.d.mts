export function spellOut(selector: string): string[];
