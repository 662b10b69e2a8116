import { parseJson, textsIn } from '@shared/json';
import { subtree } from '@shared/steptree';
import { Trash2 } from 'lucide-react';
import {
  type DragEvent,
  type FocusEvent,
  type KeyboardEvent,
  useCallback,
  useDeferredValue,
  useEffect,
  useMemo,
  useRef,
  useState,
} from 'react';
import { DRAG_TYPE, hasType } from '@/lib/dragTypes';
import { plural } from '@/lib/format';
import { shortcutKey } from '@/lib/shortcutKey';
import { useDropTarget } from '@/lib/useDropTarget';
import { useWindowEvent } from '@/lib/useWindowEvent';
import { editorActions } from '../commands';
import { revealStep } from '../revealStep';
import { useEditor } from '../store';
import { isStrayTyping } from '../strayTyping';
import { OutlineRow } from './OutlineRow';
import { visibleRows } from './rows';
import './outline.css';

/** More than fit into a window: those of a long guide come right after it was first shown. */
const FIRST_ROWS = 50;

/** The guide's steps as a tree: the way around a long guide, and the place to put them in order. */
export function Outline({ onShowTrash }: { onShowTrash: () => void }) {
  const { flat, steps, selected, trash } = useEditor();
  const [collapsed, setCollapsed] = useState<ReadonlySet<string>>(new Set());
  const tree = useRef<HTMLDivElement>(null);
  /** Whether the Tab key led here: it then goes on to the document instead of nesting steps. */
  const passing = useRef(false);
  /** What may have led here last. The focus also comes back by itself, from another window or a dialog. */
  const ledBy = useRef<'tab' | 'pointer' | null>(null);
  useWindowEvent(
    'keydown',
    ({ key, altKey }) => {
      ledBy.current = key === 'Tab' && !altKey ? 'tab' : null;
    },
    true,
  );
  useWindowEvent(
    'pointerdown',
    () => {
      ledBy.current = 'pointer';
    },
    true,
  );

  const byId = useMemo(() => new Map(steps.map((step) => [step.id, step])), [steps]);
  const parents = useMemo(() => new Set(flat.map((item) => item.parentId)), [flat]);
  const rows = useMemo(() => visibleRows(flat, collapsed), [flat, collapsed]);
  const chosen = new Set(selected);
  const entries = rows.some(({ id }) => chosen.has(id)) ? chosen : new Set([rows[0]?.id]);

  const whole = useDeferredValue(true, false);

  useEffect(() => {
    const { active } = useEditor.getState();
    const row = active && selected.includes(active) && tree.current?.querySelector(outlineRow(active));
    if (row) row.scrollIntoView({ block: 'nearest' });
  }, [selected, whole]);

  const toggle = useCallback((id: string) => {
    setCollapsed((now) => {
      const next = new Set(now);
      if (!next.delete(id)) next.add(id);
      return next;
    });
  }, []);

  const focusRow = (place: number) =>
    tree.current?.querySelectorAll<HTMLElement>('[role="treeitem"]')[place]?.focus();

  /** When a change took away the row with the focus, the one at this place goes on with the keys. */
  const refocus = (place: number) =>
    requestAnimationFrame(() => {
      const left = [...(tree.current?.querySelectorAll<HTMLElement>('[role="treeitem"]') ?? [])];
      const next = left[Math.min(place, left.length - 1)];
      if (!next || document.activeElement !== document.body) return;
      next.focus();
      passing.current = false;
      useEditor.getState().setActive(next.dataset.outlineRow!);
    });

  const keyAction = (event: KeyboardEvent) => {
    const { key, altKey, ctrlKey, metaKey, shiftKey, repeat } = event;
    const { select, selected } = useEditor.getState();
    const at = rows.findIndex(({ id }) => id === (event.target as HTMLElement).dataset.outlineRow);
    const focused = rows[at]?.id;
    if (!focused) return undefined;
    const ids = selected.length > 0 ? selected : [focused];
    const go = (by: number) => () => {
      // Tab leads to the first row without selecting it, so an arrow key begins there.
      const from = selected.length === 0 && at === 0 ? -by : at;
      const place = Math.max(0, Math.min(from + by, rows.length - 1));
      const { id } = rows[place]!;
      select(id, shiftKey ? 'range' : 'single');
      focusRow(place);
      revealStep(id);
    };
    if (key === 'ArrowDown') return altKey ? () => editorActions.rearrange('down', ids) : go(1);
    if (key === 'ArrowUp') return altKey ? () => editorActions.rearrange('up', ids) : go(-1);
    if (key === 'Tab' && !passing.current)
      return async () => {
        await editorActions.rearrange(shiftKey ? 'outdent' : 'indent', ids);
        // The row is hidden when the step above it is collapsed.
        refocus(at - 1);
      };
    if (key === 'Delete' || key === 'Backspace')
      return async () => {
        // A key held too long would go on with the rows that follow.
        if (repeat) return;
        const place = rows.findIndex(({ id }) => ids.includes(id));
        await editorActions.trash(ids);
        refocus(place);
      };
    if ((ctrlKey || metaKey) && shortcutKey(event) === 'd') return () => editorActions.duplicate(ids);
    if (key === 'Enter') return () => focusTitle(focused);
    return undefined;
  };
  const onKeyDown = (event: KeyboardEvent) => {
    if (isStrayTyping(event)) return;
    const act = keyAction(event);
    if (!act) return;
    passing.current = false;
    ledBy.current = null;
    event.preventDefault();
    void act();
  };
  const onFocus = ({ currentTarget, relatedTarget }: FocusEvent) => {
    if (ledBy.current && !currentTarget.contains(relatedTarget)) passing.current = ledBy.current === 'tab';
  };

  const drop = useCallback((event: DragEvent, target: Parameters<typeof editorActions.move>[1]) => {
    const ids = textsIn(parseJson(event.dataTransfer.getData(DRAG_TYPE)));
    if (ids.length === 0) return;
    event.preventDefault();
    const all = useEditor.getState().steps;
    // A step cannot go into itself.
    if (target.kind !== 'end' && ids.some((id) => subtree(all, id).has(target.id))) return;
    void editorActions.move(ids, target);
  }, []);
  const end = useDropTarget(
    (event) => hasType(event, DRAG_TYPE),
    (event) => drop(event, { kind: 'end' }),
  );

  return (
    <nav aria-label="Outline" className="outline">
      <header className="outline-header">
        <h2>Outline</h2>
        <span>{plural(steps.length, 'step')}</span>
      </header>
      <div className="outline-list">
        {rows.length > 0 ? (
          <div
            ref={tree}
            role="tree"
            aria-label="Steps"
            aria-multiselectable="true"
            tabIndex={-1}
            onKeyDown={onKeyDown}
            onFocus={onFocus}
          >
            {(whole ? rows : rows.slice(0, FIRST_ROWS)).map((item) => (
              <OutlineRow
                key={item.id}
                item={item}
                step={byId.get(item.id)!}
                selected={chosen.has(item.id)}
                expanded={parents.has(item.id) ? !collapsed.has(item.id) : undefined}
                entry={entries.has(item.id)}
                onToggle={toggle}
                onDrop={drop}
              />
            ))}
          </div>
        ) : (
          <p className="outline-empty">Steps you add or capture appear here.</p>
        )}
        <div className="outline-end" {...end} />
      </div>
      <button type="button" className="outline-trash" onClick={onShowTrash}>
        <Trash2 aria-hidden="true" />
        Deleted steps ({trash.length})
      </button>
    </nav>
  );
}

const outlineRow = (id: string) => `[data-outline-row="${CSS.escape(id)}"]`;

function focusTitle(id: string): void {
  const title = document.querySelector<HTMLElement>(`[data-step-title="${CSS.escape(id)}"]`);
  title?.scrollIntoView({ block: 'center' });
  title?.focus({ preventScroll: true });
}
