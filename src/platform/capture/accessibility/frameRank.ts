// Tells which of a program's frames is a window on the screen.

/** What stands farther off and has another title is another window. */
const OTHER_PLACE = 100;

/** Qt adds the program to the titles of its windows, as in "Settings — Kate". */
const PROGRAM = / \u2014 [^\u2014]*$/;

/**
 * The lowest is the window's own; `miss` is how far its place differs. Windows of one program often cover one another
 * exactly: only their titles tell them apart.
 */
export function rankOf(miss: number, name: string, title: string): number {
  if (name === title || name === title.replace(PROGRAM, '')) return miss + 1;
  // Some add to the title what the window shows otherwise.
  if (title && name.startsWith(title)) return 1.5 * (miss + 1);
  // A window that tells nothing of itself has no frame, and another one's would name what lies beneath.
  if (miss > OTHER_PLACE) return Infinity;
  return (name ? 3 : 2) * (miss + 1);
}
