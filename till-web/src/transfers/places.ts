/*
 * Turns the ids of outlets and tills into labels for the two ends of a transfer. An outlet or till
 * that cannot be found, or destinations that are absent, give a label with a shortened id instead
 * of an error.
 */
import type { DestinationOutlet, Destinations, Transfer } from '../api/calls/transfers-api.ts';
import { shortId } from '../format/short-id.ts';
import { translate } from '../language/translate.ts';

function outletOf(destinations: Destinations, outletId: string): DestinationOutlet | undefined {
  return destinations?.outlets.find((outlet) => outlet.outletId === outletId);
}

/** The tills of an outlet with their names. Revoked ones are counted too, so that no till's number ever changes. */
export function tillsOf(destinations: Destinations, outletId: string) {
  // A till without a label is numbered by its position, so the third in the list gets 3. Filtering
  // or sorting the registers before this step would renumber them.
  return (outletOf(destinations, outletId)?.registers ?? []).map((till, place) => ({
    ...till,
    name: translate('Caisse {n}', { n: till.label ?? place + 1 }),
  }));
}

export function outletLabel(destinations: Destinations, outletId: string): string {
  return outletOf(destinations, outletId)?.name ?? translate('Magasin {id}', { id: shortId(outletId) });
}

/** For a list to choose from. */
export function outletChoice({ name, kind }: DestinationOutlet): string {
  return kind === 'warehouse' ? `${name} (${translate('entrepôt')})` : name;
}

export function placeLabel(destinations: Destinations, outletId: string, registerId: string | null): string {
  const outlet = outletLabel(destinations, outletId);
  // No register means the outlet as a whole, which is not the same as a till that cannot be found.
  if (registerId === null) return `${outlet} · ${translate('toutes les caisses')}`;
  const till = tillsOf(destinations, outletId).find((one) => one.registerId === registerId);
  return `${outlet} · ${till?.name ?? translate('Caisse {id}', { id: shortId(registerId) })}`;
}

export function endsOf(destinations: Destinations, transfer: Transfer): { from: string; to: string } {
  return {
    from: placeLabel(destinations, transfer.fromOutletId, transfer.fromRegisterId),
    to: placeLabel(destinations, transfer.toOutletId, transfer.toRegisterId),
  };
}
