import './dragLabel.css';

/** Has this text follow the pointer instead of a picture of what is dragged, which would hide where to drop it. */
export function labelDrag(dataTransfer: DataTransfer, text: string): void {
  const label = document.createElement('div');
  label.className = 'drag-label';
  label.textContent = text;
  document.body.append(label);
  dataTransfer.setDragImage(label, -12, -4);
  // The browser draws it after the event.
  setTimeout(() => label.remove());
}
