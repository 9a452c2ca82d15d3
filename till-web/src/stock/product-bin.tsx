import { useEffect, useRef, useState } from 'react';
import { useApiData } from '../api/api-data.ts';
import { lotsApi } from '../api/calls/lots-api.ts';
import { sessionHas, useSession } from '../api/session.ts';
import { translate } from '../language/translate.ts';
import { errorMessage } from '../refusals/error-text.ts';
import { Button } from '../ui/buttons/button.tsx';
import { Input } from '../ui/forms/fields.tsx';
import { useSubmit } from '../ui/sending/use-submit.ts';
import { useToast } from '../ui/toasts.tsx';

/** Where in this shop the product is kept. */
export function ProductBinRow({ productId }: { productId: string }) {
  const editable = sessionHas(useSession().me, 'stock.settings');
  const toast = useToast();
  const { data, reload } = useApiData(lotsApi.bins);
  const bin = data?.bins[productId] ?? '';
  const [typed, setTyped] = useState<string>();
  const editing = typed !== undefined;
  const field = useRef<HTMLInputElement>(null);
  useEffect(() => {
    if (editing) field.current?.select();
  }, [editing]);

  const { busy, submit } = useSubmit(
    async () => {
      const wanted = typed?.trim() ?? bin;
      if (wanted === bin) return;
      await lotsApi.setBin(productId, wanted || null);
      await reload();
      toast(wanted ? translate('Emplacement enregistré.') : translate('Emplacement retiré.'));
    },
    { onDone: () => setTyped(undefined), onRefused: (error) => void toast(errorMessage(error), 'bad') },
  );

  if (!editable && bin === '') return null;
  return (
    <form className="flex min-h-11 items-center justify-between gap-2" onSubmit={submit}>
      <span className="me-auto shrink-0 text-ink-soft">{translate('Emplacement')}</span>
      {editing ? (
        <>
          <Input
            ref={field}
            data-own-escape
            dir="auto"
            className="w-40"
            aria-label={translate('Emplacement')}
            placeholder={translate('Ex. : A3')}
            value={typed}
            onChange={({ target }) => setTyped(target.value)}
            onKeyDown={({ key }) => key === 'Escape' && setTyped(undefined)}
          />
          <Button type="submit" className="min-w-11" loading={busy}>
            {translate('OK')}
          </Button>
        </>
      ) : editable ? (
        <Button wrap className="min-w-11 shrink!" onClick={() => setTyped(bin)}>
          <bdi>{bin || translate('Définir…')}</bdi>
        </Button>
      ) : (
        <bdi className="font-semibold">{bin}</bdi>
      )}
    </form>
  );
}
