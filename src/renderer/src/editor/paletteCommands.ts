import { useCallback } from 'react';
import { annotate, openImageEditor } from '@/annotate/store';
import { shareGuides } from '@/lib/shareGuides';
import { type PaletteCommand, useRegisterCommands } from '@/stores/commands';
import { editorActions, targets } from './commands';
import { copyOpenGuide } from './copyOpenGuide';
import type { EditorDialog } from './editorDialog';
import { insertPoint } from './insertionPoint';
import { replaceInGuide } from './replaceInGuide';
import { revealStep } from './revealStep';
import { startGuideMe } from './startGuideMe';
import { stepById, useEditor } from './store';

/** Commands work on the stored guide. An open image editor would go on with marks that one of them replaced. */
function withoutImageEditor(run: () => unknown): unknown {
  return annotate().stepId ? annotate().close().then(run) : run();
}

/** The editor's commands at this moment, then one for each step. */
export function editorCommands(openDialog: (dialog: EditorDialog) => void): PaletteCommand[] {
  const { guideId, steps, flat, undo, redo, select } = useEditor.getState();
  const at = insertPoint();
  const chosen = targets();
  const all = steps.map((step) => step.id);
  const commands: (Omit<PaletteCommand, 'group'> & { group?: 'AI' })[] = [
    { id: 'ed-capture', title: 'Capture steps…', keywords: 'record', run: () => openDialog('capture') },
    {
      id: 'ed-shot',
      title: 'Add screenshot',
      keywords: 'capture image',
      run: () => editorActions.screenshot(at),
    },
    { id: 'ed-step', title: 'Add empty step', keywords: 'new', run: () => editorActions.addStep(at) },
    {
      id: 'ed-text',
      title: 'Add content block',
      keywords: 'text heading section',
      run: () => editorActions.addStep(at, true),
    },
    { id: 'ed-paste', title: 'Paste image as step', hint: 'Ctrl+V', run: () => editorActions.paste(at) },
    { id: 'ed-files', title: 'Add images from files…', run: () => editorActions.addImagesFromFiles(at) },
    { id: 'ed-import', title: 'Import steps from another guide…', run: () => openDialog({ import: at }) },
    {
      id: 'ed-shared',
      title: 'Insert reusable steps…',
      keywords: 'shared snippet reuse common',
      run: () => openDialog({ shared: at }),
    },
    {
      id: 'ed-make-shared',
      title: 'Make the selected steps reusable…',
      keywords: 'shared snippet reuse common',
      run: () => editorActions.makeReusable(chosen),
    },
    {
      id: 'ed-ai-steps',
      group: 'AI',
      title: 'Write step titles and descriptions with AI…',
      keywords: 'ai generate describe screenshot',
      run: () => openDialog('ai-steps'),
    },
    {
      id: 'ed-ai-summary',
      group: 'AI',
      title: 'Write the guide introduction with AI…',
      keywords: 'ai summary intro title',
      run: () => openDialog('ai-summary'),
    },
    {
      id: 'ed-ai-translate',
      group: 'AI',
      title: 'Translate guide with AI…',
      keywords: 'ai language localize',
      run: () => openDialog('ai-translate'),
    },
    {
      id: 'ed-guideme',
      title: 'Guide Me: walk through this guide live',
      keywords: 'walkthrough overlay tour training play',
      run: () => startGuideMe('guide'),
    },
    {
      id: 'ed-refresh',
      title: 'Refresh screenshots: retake them in the app as it is now',
      keywords: 'update outdated recapture screenshots new version',
      run: () => startGuideMe('refresh'),
    },
    {
      id: 'ed-health',
      title: 'Check this guide',
      keywords: 'health quality lint review issues privacy',
      run: () => openDialog('health'),
    },
    {
      id: 'ed-history',
      title: 'Version history…',
      keywords: 'versions restore backup snapshot',
      run: () => openDialog('history'),
    },
    {
      id: 'ed-export',
      title: 'Export…',
      hint: 'Ctrl+E',
      keywords: 'pdf html markdown json demo share download',
      run: () => openDialog('export'),
    },
    {
      id: 'ed-publish',
      title: 'Export to a connected integration…',
      keywords:
        'publish upload wiki ninjaone ninja documentation knowledge base notion confluence wordpress share',
      run: () => openDialog('export'),
    },
    {
      id: 'ed-share-file',
      title: 'Share as a file…',
      keywords: 'dovra file send copy backup',
      run: () => guideId && shareGuides([guideId]),
    },
    { id: 'ed-settings', title: 'Guide settings and placeholders', run: () => openDialog('settings') },
    {
      id: 'ed-trash',
      title: 'Show deleted steps',
      keywords: 'trash restore',
      run: () => openDialog('trash'),
    },
    {
      id: 'ed-redact',
      title: 'Blur sensitive info in all steps',
      keywords: 'redact privacy email card password ocr',
      run: () => editorActions.scan(all),
    },
    {
      id: 'ed-unblur',
      title: 'Remove all blurs',
      keywords: 'redact unblur',
      run: () => editorActions.clearBlurs(all),
    },
    {
      id: 'ed-annotate',
      title: 'Edit screenshot of the current step',
      hint: 'E',
      keywords: 'annotate draw arrow blur crop image editor',
      run: () => {
        const step = stepById(chosen[0]) ?? steps.find(({ imagePath }) => imagePath);
        if (step?.imagePath) void openImageEditor(step.id);
      },
    },
    {
      id: 'ed-copy',
      title: 'Copy guide with screenshots',
      hint: 'Ctrl+Shift+C',
      keywords: 'clipboard paste email teams outlook word share',
      run: () => copyOpenGuide('rich'),
    },
    {
      id: 'ed-copy-text',
      title: 'Copy guide as text',
      keywords: 'clipboard paste chat ticket share plain',
      run: () => copyOpenGuide('text'),
    },
    {
      id: 'ed-copy-md',
      title: 'Copy guide as Markdown',
      keywords: 'clipboard paste github notion wiki share',
      run: () => copyOpenGuide('markdown'),
    },
    {
      id: 'ed-approval',
      title: 'Approval and sign-off',
      keywords: 'approve review sign off revision status draft',
      run: () => openDialog('approval'),
    },
    {
      id: 'ed-replace',
      title: 'Find and replace',
      hint: 'Ctrl+H',
      keywords: 'rename change text wording',
      run: replaceInGuide,
    },
    { id: 'ed-undo', title: 'Undo', hint: 'Ctrl+Z', run: undo },
    { id: 'ed-redo', title: 'Redo', hint: 'Ctrl+Y', run: redo },
  ];
  const offered: PaletteCommand[] = [
    ...commands.map((command) => ({ group: 'Guide', ...command })),
    ...flat.map(({ id, number }) => ({
      id: `jump-${id}`,
      group: 'Jump to step',
      title: `${number}  ${stepById(id)?.title || 'Untitled step'}`,
      run: () => {
        select(id);
        revealStep(id);
      },
    })),
  ];
  return offered.map((command) => ({ ...command, run: () => withoutImageEditor(command.run) }));
}

/** Offers them in the palette while the editor page is shown. `openDialog` must stay the same function. */
export function useEditorCommands(openDialog: (dialog: EditorDialog) => void): void {
  useRegisterCommands(
    'editor',
    useCallback(() => editorCommands(openDialog), [openDialog]),
  );
}
