import { toast } from '@/components/dialogs';
import { attempt } from '@/lib/actions';

export function copyText(text: string, confirmation: string): void {
  void attempt(async () => {
    await api.export.copyRich('', text);
    toast(confirmation);
  });
}
