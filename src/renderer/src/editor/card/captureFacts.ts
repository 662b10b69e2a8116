const NAMES: Record<string, string> = {
  msedge: 'Edge',
  explorer: 'File Explorer',
  winword: 'Word',
  excel: 'Excel',
  powerpnt: 'PowerPoint',
};

/** The name of a program for people, from that of its file. */
export function appName(file: string): string {
  const name = file.replace(/\.exe$/i, '');
  const known = name.toLowerCase();
  return Object.hasOwn(NAMES, known) ? NAMES[known]! : name.charAt(0).toUpperCase() + name.slice(1);
}

/** Browsers leave the scheme out of the addresses that they show. */
export function href(address: string): string {
  return /^[a-z]+:\/\//i.test(address) ? address : `https://${address}`;
}
