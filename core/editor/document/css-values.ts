import { isPlainValue } from '../../../lib/plain-css';
import { writtenValue } from '../../model/published';

/**
 * An inline declaration as it was written, so that reading a text and writing it again leaves it alone. Null when the
 * browser does not accept it, or when it is more than a plain value.
 */
export function declaredValue(element: HTMLElement, property: string): string | null {
  const accepted = element.style.getPropertyValue(property);
  if (!accepted || !isPlainValue(accepted)) return null;
  const written = writtenValue(element, property);
  return isPlainValue(written) && acceptedValue(element.ownerDocument, property, written) === accepted ? written : accepted;
}

/** What the browser makes of a value for this property; the empty text when it is none, or no plain one. */
export function acceptedValue(document: Document, property: string, value: string): string {
  const probe = document.createElement('i');
  probe.style.setProperty(property, value);
  const accepted = probe.style.getPropertyValue(property);
  return isPlainValue(accepted) ? accepted : '';
}

/** The font family of an element, also where a name like `Font 2` was written without the quotes it needs. */
export function declaredFamily(element: HTMLElement): string | null {
  const written = writtenValue(element, 'font-family');
  return declaredValue(element, 'font-family') ?? (written ? quoteFamilies(written) : null);
}

/** Puts every family name that is more than one plain word into quotes: `Font 2, serif` becomes `"Font 2", serif`. */
export function quoteFamilies(families: string): string {
  return (families.match(/"[^"]*"|'[^']*'|[^,]+/g) ?? [])
    .map(family =>
      family
        .trim()
        .replace(/^(["'])(.*)\1$/, '$2')
        .replace(/["\\;\r\n\f]/g, '')
        .trim(),
    )
    .filter(Boolean)
    .map(name => (/^-?[a-z_][\w-]*$/i.test(name) ? name : `"${name}"`))
    .join(', ');
}
