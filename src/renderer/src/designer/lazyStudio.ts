import { lazyNamed } from '@/lib/lazyNamed';

export const DesignStudio = lazyNamed(() => import('./DesignStudio'), 'DesignStudio');
