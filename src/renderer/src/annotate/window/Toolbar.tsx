import { type ListedTool, toolEntry } from '@shared/annotations/tools';
import {
  ArrowUpRight,
  Circle,
  Crop,
  Droplets,
  EyeOff,
  Focus,
  Hash,
  Highlighter,
  ImagePlus,
  Keyboard,
  MessageSquare,
  Minus,
  MousePointer2,
  Pencil,
  ScanText,
  Square,
  Stamp,
  Type,
  ZoomIn,
} from 'lucide-react';
import type { ReactNode } from 'react';
import { IconButton } from '@/components/ui/IconButton';
import { tooltip } from '@/components/ui/tooltip';
import { annotate, useAnnotate } from '../store';
import './toolbar.css';

const GROUPS: Partial<Record<ListedTool, ReactNode>>[] = [
  { select: <MousePointer2 /> },
  {
    arrow: <ArrowUpRight />,
    line: <Minus strokeWidth={2.6} style={{ rotate: '-45deg' }} />,
    rect: <Square />,
    ellipse: <Circle />,
    pen: <Pencil />,
    highlight: <Highlighter />,
  },
  { text: <Type />, callout: <MessageSquare />, badge: <Hash />, stamp: <Stamp />, keys: <Keyboard /> },
  { spotlight: <Focus />, magnify: <ZoomIn /> },
  { blur: <Droplets />, redact: <EyeOff />, grab: <ScanText /> },
  { image: <ImagePlus />, crop: <Crop /> },
];

export function Toolbar({ onPickImage }: { onPickImage: () => void }) {
  const current = useAnnotate((state) => state.tool);
  return (
    <nav aria-label="Tools" className="tool-strip">
      {GROUPS.map((group) => {
        const tools = Object.keys(group) as ListedTool[];
        return (
          <div key={tools[0]} className="tool-strip-group">
            {tools.map((tool) => {
              const { label, key, hint } = toolEntry(tool)!;
              return (
                <IconButton
                  key={tool}
                  label={label}
                  className="tool-strip-tool"
                  aria-pressed={tool === current}
                  {...tooltip(`${label} (${key})\n${hint}`)}
                  onClick={() => (tool === 'image' ? onPickImage() : annotate().setTool(tool))}
                >
                  {group[tool]}
                  <small>{key}</small>
                </IconButton>
              );
            })}
          </div>
        );
      })}
    </nav>
  );
}
