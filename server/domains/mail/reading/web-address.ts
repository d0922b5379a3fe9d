/** The address as browsers understand it, when it leads to the web: they ignore line breaks and more inside of it. */
export function webAddress(text: string): string | undefined {
  const url = URL.parse(text.trim().startsWith('//') ? `https:${text.trim()}` : text);
  return url?.protocol === 'https:' || url?.protocol === 'http:' ? url.href : undefined;
}
