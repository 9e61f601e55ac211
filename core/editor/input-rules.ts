import { ellipsis, emDash, inputRules, smartQuotes, textblockTypeInputRule, wrappingInputRule } from 'prosemirror-inputrules';
import type { Schema } from 'prosemirror-model';

/** What the sheet makes of signs while they are typed: quotes, dashes, dots, lists, quotations and headings. */
export function sheetInputRules(schema: Schema) {
  const { blockquote, bullet_list, ordered_list, heading } = schema.nodes;
  return inputRules({
    rules: [
      ...smartQuotes,
      emDash,
      ellipsis,
      wrappingInputRule(/^\s*>\s$/, blockquote!),
      wrappingInputRule(/^\s*[-+*]\s$/, bullet_list!),
      wrappingInputRule(/^\d+\.\s$/, ordered_list!),
      textblockTypeInputRule(/^(#{1,3})\s$/, heading!, match => ({ level: match[1]!.length })),
    ],
  });
}
