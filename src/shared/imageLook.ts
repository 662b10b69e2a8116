/** A screenshot's colour adjustment; 1 leaves a value as it is. */
export interface ImageLook {
  brightness: number;
  contrast: number;
  saturation: number;
  grayscale: boolean;
}

export const plainLook: ImageLook = { brightness: 1, contrast: 1, saturation: 1, grayscale: false };

/** A screenshot's decorative frame. */
export interface ImageFrame {
  style: 'none' | 'border' | 'background' | 'window';
  background: string;
  padding: number;
  radius: number;
  shadow: boolean;
}

export const noFrame: ImageFrame = { style: 'none', background: 'sky', padding: 5, radius: 1.2, shadow: true };
