import { ApiError } from '../../api/request.ts';
import { type StationsView, stationLabelById } from '../../cafe-menu/stations.ts';
import { markTranslatable, translate } from '../../language/translate.ts';
import { CardRefusal } from '../../ui/forms/setting-card.tsx';

const USE_TEXTS = markTranslatable({
  products: '{n} produit(s) envoyé(s) à ce poste',
  categories: '{n} catégorie(s) envoyée(s) à ce poste',
  options: '{n} option(s) envoyée(s) à ce poste',
  live_tickets: '{n} commande(s) en cours à ce poste',
  default_station: 'Poste par défaut de cette caisse',
  fallback_of: 'Repli papier du poste {station}',
  screen_only_station: "L'écran « {label} » n'aurait plus de poste",
  last_station: 'Il faut au moins un poste',
});

/** One reason why a station cannot be deleted. */
export interface StationUse {
  reason: keyof typeof USE_TEXTS;
  count?: number;
  stationId?: string;
  screenLabel?: string;
}

export function usesOf(error: unknown): readonly StationUse[] | null {
  const uses = error instanceof ApiError && error.code === 'kitchen_station_in_use' && error.data?.uses;
  return Array.isArray(uses) ? uses : null;
}

export function StationInUse({ uses, view }: { uses: readonly StationUse[]; view: StationsView }) {
  const texts = uses.map(({ reason, count = 0, stationId = '', screenLabel = '' }) =>
    translate(USE_TEXTS[reason], {
      n: count,
      station: stationLabelById(view, stationId),
      label: screenLabel,
    }),
  );
  return (
    <CardRefusal>
      {translate('Ce poste est encore utilisé :')}
      <ul className="list-disc ps-5">
        {[...new Set(texts)].map((text) => (
          <li key={text}>{text}</li>
        ))}
      </ul>
    </CardRefusal>
  );
}
