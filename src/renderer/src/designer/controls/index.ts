export { Check, Color, Num, optionsOf, Segmented, Select, Slider, TextBox, TextLines } from './inputs';
export { LookEditor } from './LookEditor';
export { Captioned, Group, Note, Row } from './layout';
export { PictureButton } from './PictureButton';
export { PlaceholderMenu } from './PlaceholderMenu';
