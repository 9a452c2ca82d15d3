/*
 * Looks up a typed or scanned serial number or IMEI and draws a card for each unit found.
 * Submitting sends the trimmed text to the till API and keeps the answer in state. Cards from an
 * earlier search stay on screen until a new answer replaces them, and a refusal is shown above
 * them.
 */
import { IconDeviceMobileSearch } from '@tabler/icons-react';
import { useRef, useState } from 'react';
import { tillApi } from '../api/calls/till-api.ts';
import type { SerialLookupResult } from '../api/records/stock.ts';
import { translate } from '../language/translate.ts';
import { Button } from '../ui/buttons/button.tsx';
import { SearchField } from '../ui/forms/search-field.tsx';
import { Card, PageHeader } from '../ui/headers.tsx';
import { Alert, EmptyState, Loading } from '../ui/notices.tsx';
import { useSubmit } from '../ui/sending/use-submit.ts';
import { SerialResultCard } from './lookup-result.tsx';
import { SAMPLE_IMEI } from './serial-list-field.tsx';

/** Answers what is asked after a sale: is this device ours, when was it sold, is it under warranty? */
export default function SerialLookupPage() {
  const field = useRef<HTMLInputElement>(null);
  const [typed, setTyped] = useState('');
  // Undefined until the first answer, so the notice that nothing was found appears only for an
  // answer that is really empty, not on a fresh page.
  const [results, setResults] = useState<readonly SerialLookupResult[]>();
  // The button and the request share this value: ' 1234 ' is looked up as '1234', and spaces alone
  // count as nothing typed.
  const wanted = typed.trim();
  const { busy, refusal, submit } = useSubmit(async () => {
    // Guards the request itself, besides the disabled button. Earlier results stay as they are.
    if (wanted === '') return;
    // The next scan replaces this one.
    field.current?.select();
    // Set only once the call has succeeded. If it rejects, this line is left before the change and
    // the former cards remain.
    setResults((await tillApi.lookupSerials(wanted)).results);
  });

  return (
    <>
      <PageHeader
        title={translate('Recherche par numéro de série')}
        sub={translate(
          "Produit, achat, vente, client et garantie d'un appareil, à partir de son numéro de série ou de son IMEI.",
        )}
      />
      <div className="grid grid-cols-1 gap-4">
        <form className="flex max-w-140 items-center gap-2" onSubmit={submit}>
          <SearchField
            ref={field}
            autoFocus
            mono
            className="grow"
            aria-label={translate('Numéro de série ou IMEI')}
            placeholder={SAMPLE_IMEI}
            value={typed}
            onChange={setTyped}
          />
          <Button type="submit" variant="primary" loading={busy} disabled={wanted === ''}>
            {translate('Rechercher')}
          </Button>
        </form>
        {refusal && <Alert>{refusal}</Alert>}
        {busy && !results && <Loading />}
        {results?.length === 0 && (
          <Card>
            <EmptyState
              icon={<IconDeviceMobileSearch size={28} />}
              title={translate('Aucun appareil avec ce numéro sur cette caisse.')}
              sub={translate(
                "Vérifiez le numéro (ou les 4 derniers chiffres). Un appareil d'un autre magasin se recherche dans l'espace propriétaire.",
              )}
            />
          </Card>
        )}
        {results?.map((unit) => (
          <SerialResultCard key={unit.serialId} unit={unit} />
        ))}
      </div>
    </>
  );
}
