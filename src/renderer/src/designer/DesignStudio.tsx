import { useEffect, useMemo, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { useStore } from 'zustand';
import { DialogShell } from '@/components/ui/DialogShell';
import { isTyping } from '@/lib/isTyping';
import { sendOnPageExit } from '@/lib/pageExit';
import { shortcutKey } from '@/lib/shortcutKey';
import { useWindowEvent } from '@/lib/useWindowEvent';
import { CoverCanvas } from './canvas/CoverCanvas';
import { PdfPreview } from './PdfPreview';
import { CoverToolbar } from './studio/CoverToolbar';
import { designActions, loadDesigns } from './studio/designActions';
import { createDesignStore, selectedElement } from './studio/designStore';
import { createGuideStore, type GuideState } from './studio/guideStore';
import { SidePanel, type StudioTab } from './studio/SidePanel';
import { TopBar } from './studio/TopBar';
import { useAskBeforeLeaving } from './studio/useAskBeforeLeaving';
import { useCanvasValues } from './studio/useCanvasValues';
import { useDesignPreview } from './studio/useDesignPreview';
import './designStudio.css';

/** Inputs that keep the focus after use and have no undo of their own. */
const NOT_TEXT = '[type="radio"], [type="checkbox"], [type="range"], [type="color"]';

interface DesignStudioProps {
  /** The guide previewed, whose document info is edited. Without one, the guide changed last is previewed. */
  guideId?: string;
  templateId: string;
  /** Gets the design to use, or null. */
  onClose: (id: string | null) => void;
  closeLabel?: string;
  initialTab?: StudioTab;
}

/** The full-window editor of page designs. */
export function DesignStudio(props: DesignStudioProps) {
  const { guideId, templateId, onClose, closeLabel = 'Use this design', initialTab = 'cover' } = props;
  const [store] = useState(() => createDesignStore(templateId));
  const [tab, setTab] = useState(initialTab);
  const textRef = useRef<HTMLTextAreaElement>(null);
  const design = useStore(store);
  const actions = designActions(store, onClose);
  const info = useGuide(guideId);
  const values = useCanvasValues(info);
  const showsPreview = tab !== 'cover' || design.view === 'preview';
  const preview = useDesignPreview(design.work, info, showsPreview);

  useEffect(() => void loadDesigns(store, templateId), [store, templateId]);
  useAskBeforeLeaving(design.dirty, actions.mayClose);
  useWindowEvent('beforeunload', (event) => {
    if (!design.dirty) return;
    event.preventDefault();
    void actions.close(false);
  });

  function onKeyDown(event: KeyboardEvent) {
    if (event.key === 'Escape') return selectedElement(design) !== undefined;
    if (!event.ctrlKey) return;
    const key = shortcutKey(event);
    const typing = isTyping(event.target) && !(event.target as Element).matches(NOT_TEXT);
    if (key === 's') void actions.save();
    else if (typing || (key !== 'z' && key !== 'y')) return;
    else if (key === 'y' || event.shiftKey) design.doRedo();
    else design.doUndo();
    event.preventDefault();
  }

  function editText(id: string) {
    flushSync(() => design.select(id));
    textRef.current?.focus();
  }

  function stage() {
    if (showsPreview) {
      if (info.status === 'read' && !info.guide)
        return <p className="studio-message">Create a guide to see this design with real steps.</p>;
      return <PdfPreview {...preview} />;
    }
    if (!design.work.cover.enabled)
      return (
        <p className="studio-message">This design has no cover page. Turn it on in the panel on the left.</p>
      );
    return (
      <CoverCanvas
        template={design.work}
        values={values}
        sop={info.sop}
        selected={design.selected}
        onSelect={design.select}
        onChange={design.dragElements}
        onCommit={design.commitElements}
        onEditText={editText}
      />
    );
  }

  return (
    <DialogShell
      label="Document designer"
      variant="full"
      className="studio"
      onClose={() => actions.close(false)}
      onKeyDown={onKeyDown}
    >
      <TopBar design={design} actions={actions} closeLabel={closeLabel} />
      <SidePanel
        tab={tab}
        onTab={setTab}
        design={design}
        info={info}
        withInfo={!!guideId}
        textRef={textRef}
      />
      <div className="studio-main">
        {tab === 'cover' && <CoverToolbar design={design} />}
        {showsPreview && !guideId && info.guide && (
          <p className="studio-previewing">
            Previewing with “{info.guide.title}”, your most recently changed guide.
          </p>
        )}
        <div className="studio-stage">{stage()}</div>
      </div>
    </DialogShell>
  );
}

/** Loads the guide, and sends a waiting save when the studio or the page goes. */
function useGuide(guideId: string | undefined): GuideState {
  const info = useStore(useMemo(() => createGuideStore(guideId), [guideId]));
  const { load, flush } = info;
  useEffect(() => {
    void load();
    const forget = sendOnPageExit(flush);
    return () => {
      forget();
      flush();
    };
  }, [load, flush]);
  return info;
}
