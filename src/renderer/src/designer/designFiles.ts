import type { DocumentTemplate } from '@shared/export/template';
import { toast } from '@/components/dialogs';
import { attempt } from '@/lib/actions';

/** Adds the design of a design file. Returns it as stored, or undefined after a failure. */
export async function importDesign(file: Blob): Promise<DocumentTemplate | undefined> {
  const added = await attempt(async () => api.designs.import(await file.text()));
  if (added) toast(`Added “${added.name}”`);
  return added;
}

/** Writes a design, as it is stored, to a file that the person chooses. */
export async function shareDesign(id: string): Promise<void> {
  const path = await attempt(() => api.designs.saveFile(id));
  if (path) toast(`Saved the design to ${path}`);
}
