import { cloudMenuStatusLines, useCloudMenuView } from '../cafe-menu/cloud-menu.ts';
import { formatShortDateTime } from '../format/dates.ts';
import { translate, translateWithBrand } from '../language/translate.ts';
import { SettingCard, TONE_COLOURS } from '../ui/forms/setting-card.tsx';
import { OnOffBadge } from '../ui/notices.tsx';

/** Whether the menu is made on this till or on the web, and how the web's versions stand. */
export function CloudMenuCard() {
  const status = useCloudMenuView().view?.status;
  const managed = status?.source === 'cloud';
  return (
    <SettingCard
      title={translate('Menu café')}
      badge={
        <OnOffBadge on={managed}>
          {translate(managed ? 'Géré depuis le web' : 'Créé sur cette caisse')}
        </OnOffBadge>
      }
      sub={translate(
        "Le propriétaire peut gérer le menu café depuis le tableau de bord web ; chaque caisse applique une nouvelle version dès qu'aucune commande n'est en cours. Les ruptures, postes et imprimantes restent réglés ici.",
      )}
    >
      <ul className="grid gap-1 text-sm">
        {cloudMenuStatusLines(status).map(({ tone, text, vars }) => (
          <li key={text} className={TONE_COLOURS[tone]}>
            {translateWithBrand(text, vars?.at ? { ...vars, at: formatShortDateTime(vars.at) } : vars)}
          </li>
        ))}
      </ul>
    </SettingCard>
  );
}
