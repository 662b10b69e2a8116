import type { ExportFormat } from '@shared/export/options';
import {
  Braces,
  Clapperboard,
  FileCode,
  FileText,
  FileType,
  Globe,
  ImagePlay,
  Images,
  type LucideIcon,
  MousePointerClick,
  Presentation,
} from 'lucide-react';

export const FORMAT_ICONS: Record<ExportFormat, LucideIcon> = {
  pdf: FileText,
  docx: FileType,
  pptx: Presentation,
  html: Globe,
  demo: MousePointerClick,
  video: Clapperboard,
  gif: ImagePlay,
  markdown: FileCode,
  json: Braces,
  images: Images,
};
