import type { BlockPosition, BlockType } from '@shared/records';
import { CircleCheck, Info, type LucideIcon, MessageSquare, OctagonAlert, TriangleAlert } from 'lucide-react';

interface CalloutType {
  type: BlockType;
  label: string;
  Icon: LucideIcon;
}

export const CALLOUT_TYPES: readonly CalloutType[] = [
  { type: 'info', label: 'Info', Icon: Info },
  { type: 'success', label: 'Tip', Icon: CircleCheck },
  { type: 'warning', label: 'Warning', Icon: TriangleAlert },
  { type: 'error', label: 'Important', Icon: OctagonAlert },
  { type: 'dark', label: 'Note', Icon: MessageSquare },
];

export const POSITIONS: readonly { value: BlockPosition; label: string }[] = [
  { value: 'before-title', label: 'Before title' },
  { value: 'after-title', label: 'After title' },
  { value: 'before-description', label: 'Before description' },
  { value: 'after-description', label: 'After description' },
  { value: 'before-image', label: 'Before image' },
  { value: 'after-image', label: 'After image' },
];
