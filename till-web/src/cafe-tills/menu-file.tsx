/*
 * Exports the café menu of this till to a JSON file and imports one that came from another till.
 * An import takes two calls with the same text: the first passes false and its answer feeds the
 * summary in a dialog, the second passes true once the user confirms. The text stays in state
 * between the two, so what is confirmed is what was summarised, even if the file on disk has
 * changed since. A menu managed from the cloud disables the import but not the export.
 */
import { useState } from 'react';
import { multiTillApi } from '../api/calls/till-link-api.ts';
import type { Answer } from '../api/routes.ts';
import { announce } from '../base/window-events.ts';
import { CloudMenuManagedNotice } from '../cafe-menu/cloud-managed-fieldset.tsx';
import { useCloudMenuManaged } from '../cafe-menu/cloud-menu.ts';
import { translate } from '../language/translate.ts';
import { Button } from '../ui/buttons/button.tsx';
import { ConfirmDialog } from '../ui/dialogs/confirm-dialog.tsx';
import { FileButton } from '../ui/forms/fields.tsx';
import { ButtonRow, Note } from '../ui/forms/setting-card.tsx';
import { SubsectionTitle } from '../ui/headers.tsx';
import { Alert } from '../ui/notices.tsx';
import { saveFile } from '../ui/save-file.ts';
import type { CardActions } from '../ui/sending/use-card-actions.ts';
import { LeftToRight } from '../ui/values/left-to-right.tsx';

/**
 * Follows the answer of the import route, which the preview call uses too.
 */
type MenuSummary = Answer<'POST /api/cafe/menu/import'>;

/** Carries the café's menu from one till to another, in a signed file. */
export function MenuBetweenTills({ menuKey, actions }: { menuKey: string | null; actions: CardActions }) {
  const { managed } = useCloudMenuManaged();
  // Null means that no dialog is open. Text and summary are set together, so a summary cannot end
  // up beside the text of another file.
  const [preview, setPreview] = useState<{ text: string; summary: MenuSummary } | null>(null);

  async function look(file: File): Promise<void> {
    const text = await file.text();
    // The call is awaited before the state is set: a file that the till refuses throws here, opens
    // no dialog and is reported by the card actions.
    setPreview({ text, summary: await multiTillApi.importMenu(text, false) });
  }

  // Stations are announced as changed only after the import succeeded; after a failure the promise
  // stays rejected for the dialog. Closing the dialog drops the text, so a later import starts
  // from a newly chosen file. The line with this till's key is left out when there is none.
  return (
    <section className="grid grid-cols-1 gap-3 border-line border-t pt-3">
      <div>
        <SubsectionTitle>{translate('Menu entre caisses')}</SubsectionTitle>
        <Note>
          {translate(
            "Le menu café (options, formules, postes) se recopie d'une caisse à l'autre par un fichier signé : exportez-le ici, importez-le sur l'autre caisse.",
          )}
        </Note>
      </div>
      <CloudMenuManagedNotice />
      <ButtonRow>
        <Button {...actions.button('export', downloadMenu, translate('Menu exporté'))}>
          {translate('Exporter le menu')}
        </Button>
        <FileButton
          className="justify-center"
          accept="application/json,.json"
          aria-label={translate('Fichier de menu')}
          disabled={managed || actions.busy}
          onFile={(file) => actions.run('preview', () => look(file))}
        >
          {translate('Importer un menu')}
        </FileButton>
      </ButtonRow>
      {menuKey && (
        <Note>
          {translate('Clé de cette caisse :')}{' '}
          <LeftToRight className="whitespace-nowrap text-ink">{menuKey}</LeftToRight>
        </Note>
      )}
      {preview && (
        <ConfirmDialog
          title={translate('Importer ce menu ?')}
          action={translate('Remplacer le menu de cette caisse')}
          success={translate('Menu importé')}
          // A menu brings its stations along.
          onConfirm={() =>
            multiTillApi.importMenu(preview.text, true).then(() => announce('kavru:stations-changed'))
          }
          onClose={() => setPreview(null)}
        >
          <MenuImportSummary summary={preview.summary} />
        </ConfirmDialog>
      )}
    </section>
  );
}

async function downloadMenu(): Promise<void> {
  const { file, filename } = await multiTillApi.exportMenu();
  // Written with an indent of two spaces, under the file name that the till answered.
  saveFile(filename, 'application/json', JSON.stringify(file, null, 2));
}

function MenuImportSummary({ summary }: { summary: MenuSummary }) {
  const { fingerprint, exporter, notHubKey, keyKnown, groups, options, combos, products, categories } =
    summary;
  // Empty or missing parts are dropped before joining: "T2" and "Terrasse" give "T2 Terrasse", the
  // store name alone gives "Terrasse". With neither, the result is empty and the dash before it is
  // left out too.
  const origin = [exporter.prefix, exporter.storeName].filter(Boolean).join(' ');
  // Products and categories list what was skipped and are counted here; for combos the answer is
  // already a number. The keys match the placeholders of the sentence below.
  const skipped = { p: products.skipped.length, c: categories.skipped.length, f: combos.skipped };
  // The labels also serve as React keys, so they have to differ from each other in every language.
  const changes = [
    [translate("Groupes d'options"), groups],
    [translate('Options'), options],
    [translate('Formules'), combos],
  ] as const;

  // One warning at most is shown about the key: if the file is not from the main till, that text
  // wins even when the key is unknown as well. The skipped counts are added up to decide on the
  // second alert: 2 products, 0 categories and 1 combo make 3 and show it, three zeros do not.
  return (
    <div className="grid grid-cols-1 gap-3 text-sm">
      <p>
        {translate('Clé du fichier :')}{' '}
        <LeftToRight className="whitespace-nowrap font-semibold">{fingerprint}</LeftToRight>
        {origin && ' — '}
        <bdi>{origin}</bdi>
      </p>
      {(notHubKey || !keyKnown) && (
        <Alert tone="warn">
          {translate(
            notHubKey
              ? "Ce fichier n'a pas été exporté par la caisse principale : vérifiez sa provenance."
              : "Clé inconnue de cette caisse : n'importez que des fichiers exportés par une caisse de votre café, et comparez la clé avec celle affichée sur cette caisse.",
          )}
        </Alert>
      )}
      <dl className="grid grid-cols-[auto_1fr] gap-x-4 gap-y-1">
        {changes.map(([label, { added: a, updated: u, archived: r }]) => (
          <div key={label} className="contents">
            <dt className="font-semibold">{label}</dt>
            <dd>{translate('{a} ajoutés, {u} mis à jour, {r} archivés', { a, u, r })}</dd>
          </div>
        ))}
      </dl>
      <p>
        {translate('{n} produits mis à jour, {c} réglages retirés.', {
          n: products.updated,
          c: products.cleared,
        })}
      </p>
      {skipped.p + skipped.c + skipped.f > 0 && (
        <Alert tone="warn">
          {translate(
            'Ignorés (absents de cette caisse) : {p} produits, {c} catégories, {f} formules.',
            skipped,
          )}
        </Alert>
      )}
      <Note>
        {translate('Les ruptures, les imprimantes et les recettes de cette caisse ne changent pas.')}
      </Note>
    </div>
  );
}
