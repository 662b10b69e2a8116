import type { ExportOptions } from '@shared/export/options';
import type { DocumentTemplate } from '@shared/export/template';
import { BUILT_IN_TEMPLATES } from '@shared/export/template/builtInTemplates';
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { attempt } from '@/lib/actions';

/** The designs to choose from, and the one that the guide remembers. */
export function useGuideDesign(guideId: string, set: (patch: Partial<ExportOptions>) => void) {
  const [templates, setTemplates] = useState<readonly DocumentTemplate[]>(BUILT_IN_TEMPLATES);
  const chosen = useRef(false);
  const restore = useEffectEvent((templateId: string) => {
    if (!chosen.current) set({ templateId });
  });

  useEffect(() => {
    Promise.all([api.designs.list(), api.guides.get(guideId)]).then(
      ([list, guide]) => {
        setTemplates(list);
        const remembered = list.find(({ id }) => id === guide?.settings.templateId);
        if (remembered) restore(remembered.id);
      },
      // The built-in designs stay listed.
      () => {},
    );
  }, [guideId]);

  const chooseTemplate = (templateId: string) => {
    chosen.current = true;
    set({ templateId });
    void attempt(() => api.guides.update(guideId, { settings: { templateId } }));
  };

  const afterStudio = (templateId: string | null) => {
    // After a failure the list stays as it was.
    api.designs.list().then(setTemplates, () => {});
    if (templateId) chooseTemplate(templateId);
    // An equal copy of the options rebuilds the preview, which then shows what was saved.
    else set({});
  };

  return { templates, chooseTemplate, afterStudio };
}
