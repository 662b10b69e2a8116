import { textsIn } from '@shared/json';
import { readPreference, writePreference } from '@/lib/pageStorage';

/** Hand-picked groups of icon names, separated by spaces. */
export const SETS: Record<string, string> = {
  'Mouse & keyboard':
    'MousePointerClick MousePointer2 Pointer Hand HandGrab Mouse MouseLeft MouseRight Keyboard Command CornerDownLeft Delete ArrowBigUp Scroll Move TextCursorInput',
  Status:
    'CircleCheck CircleX TriangleAlert Info CircleQuestionMark Ban Lock LockOpen ShieldCheck Clock Hourglass Loader BadgeCheck CircleAlert Flag Bell',
  Directions:
    'ArrowRight ArrowLeft ArrowUp ArrowDown ArrowUpRight CornerDownRight Redo2 Undo2 RefreshCw ChevronsRight MoveRight Navigation LogIn LogOut ExternalLink Link',
  Interface:
    'Settings Search Menu EllipsisVertical Plus Minus X Pencil Trash Copy Save Download Upload Share2 ListFilter SlidersHorizontal House LayoutGrid PanelLeft Eye EyeOff Star Heart Bookmark',
  'Files & data':
    'File FileText Folder FolderOpen Image Paperclip Printer Database Table ChartBar Calendar Mail Inbox Send MessageSquare Phone',
  'People & devices':
    'User Users UserPlus UserCheck Building Monitor Laptop Smartphone Tablet Printer Wifi Bluetooth Server Cloud Globe CreditCard',
  Emphasis:
    'Sparkles Lightbulb Zap Target Crosshair Focus ScanEye ThumbsUp ThumbsDown FaceSlightlySmiling FaceSlightlyFrowning PartyPopper Rocket Trophy Gift Megaphone',
};

const RECENT_KEY = 'dovra.annotate.recentIcons';
const MAX_RECENT = 12;
const MAX_FOUND = 96;

function wordForm(name: string): string {
  return name
    .replace(/([a-z\d])([A-Z])/g, '$1 $2')
    .replace(/([A-Z])([A-Z][a-z])/g, '$1 $2')
    .toLowerCase();
}

export const iconLabel = (name: string) => wordForm(name).replace(/^./, (first) => first.toUpperCase());

export function searchIcons(all: readonly string[], text: string): string[] {
  const terms = text.trim().toLowerCase().split(/\s+/);
  return all.filter((name) => terms.every((term) => wordForm(name).includes(term))).slice(0, MAX_FOUND);
}

export function readRecent(all: readonly string[]): string[] {
  return textsIn(readPreference(RECENT_KEY))
    .filter((name) => all.includes(name))
    .slice(0, MAX_RECENT);
}

export function remember(all: readonly string[], name: string): void {
  writePreference(RECENT_KEY, [...new Set([name, ...readRecent(all)])].slice(0, MAX_RECENT));
}
