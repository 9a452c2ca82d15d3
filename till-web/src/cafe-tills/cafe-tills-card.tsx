import { useEffect, useState } from 'react';
import { useApiData } from '../api/api-data.ts';
import { kitchenScreensApi } from '../api/calls/kitchen-screens-api.ts';
import { multiTillApi } from '../api/calls/till-link-api.ts';
import { onAnnounced } from '../base/window-events.ts';
import { translate } from '../language/translate.ts';
import { type IssuedCode, PAIRING_POLL_MS } from '../shop-network/pairing.ts';
import { CardRefusal, SettingCard } from '../ui/forms/setting-card.tsx';
import { LoadState } from '../ui/load-state.tsx';
import { Badge } from '../ui/notices.tsx';
import { useCardActions } from '../ui/sending/use-card-actions.ts';
import { JoinForm, MainTillLink } from './main-till-link.tsx';
import { MenuBetweenTills } from './menu-file.tsx';
import { PairedTills } from './paired-tills.tsx';

const CAFE_TILLS_POLL_MS = 20_000;

/** The main till is the one that runs the kitchen screens: only there are other tills paired. */
async function readTills() {
  const status = await multiTillApi.status();
  const isMain = status.role !== 'secondary' && (await kitchenScreensApi.status()).settings.enabled;
  const screens = isMain ? (await kitchenScreensApi.screens()).screens : [];
  return { status, isMain, paired: screens.filter(({ kind }) => kind === 'till') };
}

/** Several tills in one café: this one is their main till, is linked to it, or may join it. */
export function CafeTillsCard() {
  const { data, error, loading, reload } = useApiData(readTills);
  const actions = useCardActions(reload);
  const [code, setCode] = useState<IssuedCode | null>(null);
  const waiting =
    code !== null ||
    data?.status.link?.status === 'pending' ||
    data?.paired.some(({ status }) => status === 'pending') ||
    // A till that was just confirmed is offline until its first round.
    (data?.isMain && data.status.tills.some(({ online }) => !online));

  useEffect(() => onAnnounced('kavru:kds-changed', reload), [reload]);
  // Counted from each answer, so that a slow till is not asked twice at once.
  useEffect(() => {
    if (loading) return;
    const timer = setTimeout(reload, waiting ? PAIRING_POLL_MS : CAFE_TILLS_POLL_MS);
    return () => clearTimeout(timer);
  }, [loading, waiting, reload]);

  const title = translate('Caisses du café');
  const loadState = <LoadState data={data} error={error} />;
  if (!data) return <SettingCard title={title}>{loadState}</SettingCard>;

  const { status, isMain, paired } = data;
  return (
    <SettingCard
      title={title}
      badge={
        status.prefix && <Badge tone="ok">{translate('Cette caisse : {p}', { p: status.prefix })}</Badge>
      }
      sub={translate(
        "Plusieurs caisses dans le même café partagent les commandes ouvertes, l'écran cuisine et les ruptures, par le Wi-Fi du café. Chaque caisse garde son tiroir et ses tickets.",
      )}
    >
      {isMain ? (
        <PairedTills
          tills={status.tills}
          paired={paired}
          actions={actions}
          code={code}
          onCode={setCode}
          onChanged={reload}
        />
      ) : status.link ? (
        <MainTillLink link={status.link} releasedUnheard={status.releasedUnheard} onChanged={reload} />
      ) : (
        <JoinForm actions={actions} />
      )}
      {actions.refusal ? <CardRefusal>{actions.refusal}</CardRefusal> : loadState}
      <MenuBetweenTills menuKey={status.menuKey} actions={actions} />
    </SettingCard>
  );
}
