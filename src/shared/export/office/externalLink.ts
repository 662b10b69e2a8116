/** The encoded form of a web or mail address. Office asks to repair a file with a malformed one. */
export function externalLink(href: string | undefined): string | null {
  return href && URL.canParse(href) ? new URL(href).href : null;
}
