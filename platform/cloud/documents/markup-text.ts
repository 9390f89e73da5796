const ESCAPES: Readonly<Record<string, string>> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' };

/** A text as it stands in XML and HTML, also in an attribute. */
export const escaped = (text: string): string => text.replace(/[&<>"]/g, (sign) => ESCAPES[sign] ?? sign);

/** Without the control characters that XML has no way to write. */
// eslint-disable-next-line no-control-regex -- see above
export const withoutControls = (text: string): string => text.replace(/[\0-\x08\x0B-\x1F\uFFFE\uFFFF]/g, '');
