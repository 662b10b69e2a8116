import { CircleAlert, icons, type LucideIcon, TriangleAlert } from 'lucide-react';

/** Stamps are stored by icon name. The last two are offered under the names that guides already hold. */
export const iconSet: Readonly<Record<string, LucideIcon>> = { ...icons, CircleAlert, TriangleAlert };
