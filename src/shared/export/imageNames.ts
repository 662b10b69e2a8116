/** A name of a–z, 0–9 and "-" that is safe for a file on every system; empty when nothing is left. */
export function slug(text: string, max = 40): string {
  const name = text
    .normalize('NFKD')
    .replace(/[\u0300-\u036f]/g, '')
    .toLowerCase()
    .replace(/[^a-z\d]+/g, '-')
    .replace(/^-/, '')
    .slice(0, max)
    .replace(/-$/, '');
  return /^(?:con|prn|aux|nul|com\d|lpt\d)$/.test(name) ? `${name}-1` : name;
}

/** Where a step's picture lies inside an export. */
export function imageName(index: number, title: string, ext: string): string {
  const name = slug(title);
  return `images/${String(index + 1).padStart(2, '0')}${name ? `-${name}` : ''}.${ext}`;
}
