/** The person's brand, laid over exports and websites while it is enabled. */
export interface BrandKit {
  enabled: boolean;
  name: string;
  /** An image data address, or empty. */
  logo: string;
  color: string;
  font: string;
  /** Empty means the text font. */
  headingFont: string;
}

export const defaultBrand: BrandKit = {
  enabled: false,
  name: '',
  logo: '',
  color: '#1f66dd',
  font: 'Segoe UI',
  headingFont: '',
};
