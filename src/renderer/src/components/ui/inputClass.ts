import './input.css';

/** The look of single-line text fields and drop-down lists: full width, unless another class narrows them. */
export const inputClass = 'input';
