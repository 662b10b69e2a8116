import type { ServedApi } from '@shared/api';
import type { TemplateRepo } from '../db/templates';
import { PlainError } from '../errors';
import type { ExportIo } from '../export/exportIo';

export function designOperations(designs: TemplateRepo, io: ExportIo): ServedApi['designs'] {
  return {
    list: () => designs.list(),
    save: (design) => designs.save(design),
    delete: (id) => designs.delete(id),
    import: (text) => designs.import(text),

    saveFile(id) {
      const design = designs.get(id);
      if (!design) throw new PlainError('That design no longer exists');
      return io.saveText(designs.exportJson(id), `${design.name}.dovra-design`, {
        name: 'Dovra design',
        extensions: ['dovra-design'],
      });
    },
  };
}
