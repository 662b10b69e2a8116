import { ChevronRight } from 'lucide-react';
import { type ComponentProps, Fragment, type ReactNode } from 'react';
import { Spinner } from '@/components/ui/Spinner';
import { LinkButton } from '@/components/ui/TextLink';
import './pickList.css';

/** A scrolling list of places or documents at a target. */
export function PickList({ label, children }: { label: string; children: ReactNode }) {
  return (
    <ul aria-label={label} className="pick-list">
      {children}
    </ul>
  );
}

interface PickRowProps extends Omit<ComponentProps<'button'>, 'className' | 'children'> {
  title: string;
  detail?: string;
  icon?: ReactNode;
  /** Leads into a folder. */
  opens?: boolean;
}

export function PickRow({ title, detail, icon, opens, ...button }: PickRowProps) {
  return (
    <li>
      <button type="button" className="pick-row" {...button}>
        {icon}
        <span>
          {title}
          {detail && <small>{detail}</small>}
        </span>
        {opens && <ChevronRight aria-hidden="true" />}
      </button>
    </li>
  );
}

/** Stands in place of the rows. */
export function PickMessage({ busy, children }: { busy?: boolean; children?: ReactNode }) {
  return (
    <li className="pick-message">
      {busy && <Spinner size={14} />}
      {children && <span role="status">{children}</span>}
    </li>
  );
}

interface FolderTrailProps {
  top: string;
  path: string[];
  onChange: (path: string[]) => void;
  disabled?: boolean;
}

export function FolderTrail({ top, path, onChange, disabled }: FolderTrailProps) {
  return (
    <nav aria-label="NinjaOne folders" className="pick-trail">
      {[top, ...path].map((name, depth) => (
        <Fragment key={depth}>
          {depth > 0 && <ChevronRight aria-hidden="true" size={12} />}
          <LinkButton disabled={disabled} onClick={() => onChange(path.slice(0, depth))}>
            {name}
          </LinkButton>
        </Fragment>
      ))}
    </nav>
  );
}
