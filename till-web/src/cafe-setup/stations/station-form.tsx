import type { ReactNode } from 'react';
import type { Station } from '../../api/records/cafe.ts';
import { activeStations, type StationsView, stationLabelById } from '../../cafe-menu/stations.ts';
import { translate } from '../../language/translate.ts';
import { PaperWidthChoice, PrinterAddressFields } from '../../printing/printer-fields.tsx';
import { Field, FormGrid, Input, Select } from '../../ui/forms/fields.tsx';
import { SettingToggle } from '../../ui/forms/setting-toggle.tsx';
import { cutName, type StationDraft, type StationNames, type StationPrinter } from './station-drafts.ts';
import { type KitchenRoutes, StationRouteSelector } from './station-route.tsx';

export function StationFrame({ title, children }: { title: string; children: ReactNode }) {
  return (
    <fieldset className="grid min-w-0 grid-cols-1 gap-3 rounded-key border border-line px-3 pt-1 pb-3">
      <legend className="px-1 font-bold">
        <bdi>{title}</bdi>
      </legend>
      {children}
    </fieldset>
  );
}

export function StationFieldset({
  station,
  view,
  routes,
  draft,
  printer,
  onDraft,
  onPrinter,
  children,
}: {
  station: Station;
  view: StationsView;
  routes: KitchenRoutes;
  draft: StationDraft;
  printer: StationPrinter;
  onDraft: (changes: Partial<StationDraft>) => void;
  onPrinter: (changes: Partial<StationPrinter>) => void;
  /** Its buttons. */
  children: ReactNode;
}) {
  const name = stationLabelById(view, station.stationId);
  const route = routes.routeOf(station);
  const lacksPrinter = route !== 'none' && route !== 'screen' && !printer.host;
  return (
    <StationFrame title={station.labelFr}>
      <SettingToggle
        label={translate('Poste {station} activé', { station: name })}
        checked={printer.enabled}
        onChange={(enabled) => onPrinter({ enabled })}
      />
      <StationRouteSelector station={station} name={name} routes={routes} />
      <NameFields names={draft} onChange={onDraft} />
      <PrinterAddressFields
        printer={printer}
        example="192.168.1.51"
        hint={lacksPrinter && translate('Aucune imprimante sur cette caisse — les tickets iront au repli')}
        // Whoever gives a station its printer means to use it, and would miss the switch above.
        onChange={(changes) =>
          onPrinter(changes.host && !printer.host ? { ...changes, enabled: true } : changes)
        }
      />
      <Field
        label={translate('Repli papier')}
        hint={translate(
          "Où imprimer quand l'écran ne répond pas. Une panne d'imprimante reste à régler depuis la bannière rouge.",
        )}
      >
        <Select value={draft.fallback} onChange={({ target }) => onDraft({ fallback: target.value })}>
          <option value="auto">{translate('Automatique (imprimante du poste, sinon la caisse)')}</option>
          <option value="receipt">{translate('Imprimante de caisse')}</option>
          {activeStations(view)
            .filter((other) => other.stationId !== station.stationId)
            .map(({ stationId }) => (
              <option key={stationId} value={stationId}>
                {translate('Imprimante du poste {station}', { station: stationLabelById(view, stationId) })}
              </option>
            ))}
        </Select>
      </Field>
      <PaperWidthChoice
        label={translate('Largeur du papier — {station}', { station: name })}
        value={printer.paperWidth}
        onChange={(paperWidth) => onPrinter({ paperWidth })}
      />
      {children}
    </StationFrame>
  );
}

export function NameFields({
  names,
  isNew = false,
  onChange,
}: {
  names: StationNames;
  isNew?: boolean;
  onChange: (changes: Partial<StationNames>) => void;
}) {
  return (
    <FormGrid>
      <Field label={translate('Nom imprimé')}>
        <Input
          autoComplete="off"
          autoFocus={isNew}
          aria-invalid={!isNew && names.labelFr.trim() === ''}
          placeholder={isNew ? translate('PÂTISSERIE') : undefined}
          value={names.labelFr}
          onChange={({ target }) => onChange({ labelFr: cutName(target.value) })}
        />
      </Field>
      <Field
        label={translate('Nom en arabe (écrans)')}
        hint={translate("Facultatif : affiché sur la caisse et l'écran cuisine en arabe.")}
      >
        <Input
          dir="rtl"
          lang="ar"
          autoComplete="off"
          value={names.labelAr}
          onChange={({ target }) => onChange({ labelAr: cutName(target.value) })}
        />
      </Field>
    </FormGrid>
  );
}
