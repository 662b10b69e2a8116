import type { ExportStep } from '../document';

/** The id of a step's section on its guide page. A content block has no number. */
export const stepAnchor = ({ number, id }: Pick<ExportStep, 'number' | 'id'>) => `step-${number || id}`;
