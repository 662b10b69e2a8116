/** Where a page loads a guide's picture from. A new `version` makes it load the picture again. */
export function pictureAddress(guideId: string, file: string, version?: string): string {
  const address = `vl-img://${guideId}/${encodeURIComponent(file)}`;
  return version === undefined ? address : `${address}?v=${encodeURIComponent(version)}`;
}
