/*
 * Shows the side of a till that is not the main one: the form with which it asks to join and, once
 * there is a link, the state of that link and the way out. The form sends through the card's
 * shared actions; leaving goes through a confirm dialog and then asks the parent for a fresh
 * reading. The link's status decides what is drawn. While it is pending, the notes come down to
 * the number to confirm; afterwards they tell about encryption, reachability and refused orders.
 */
import { type FormEvent, useState } from 'react';
import { multiTillApi } from '../api/calls/till-link-api.ts';
import type { Answer } from '../api/routes.ts';
import { useCloudMenuView } from '../cafe-menu/cloud-menu.ts';
import { leftToRight, translate } from '../language/translate.ts';
import { Button } from '../ui/buttons/button.tsx';
import { ConfirmDialog } from '../ui/dialogs/confirm-dialog.tsx';
import { Field, FormGrid, Input } from '../ui/forms/fields.tsx';
import { ButtonRow, Note } from '../ui/forms/setting-card.tsx';
import { SubsectionTitle } from '../ui/headers.tsx';
import { Alert, Badge } from '../ui/notices.tsx';
import type { CardActions } from '../ui/sending/use-card-actions.ts';
import { LeftToRight } from '../ui/values/left-to-right.tsx';

/**
 * Taken from the route's answer without its null, so a till that has no link cannot be passed to
 * the components below.
 */
type Link = NonNullable<Answer<'GET /api/cafe/multi-till'>['link']>;

export function JoinForm({ actions }: { actions: CardActions }) {
  const [address, setAddress] = useState('');
  const [code, setCode] = useState('');

  function join(event: FormEvent): void {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault();
    // The fields are emptied only after the request went through; a refusal throws before that and
    // leaves the typed address and code to be corrected.
    const ask = async () => {
      await multiTillApi.join(address.trim(), code.trim());
      setAddress('');
      setCode('');
    };
    // Not awaited here: success and refusal both reach the user through the card actions.
    void actions.run('join', ask, translate('Demande envoyée à la caisse principale'));
  }

  // The code is put in capitals while it is typed, but spaces are trimmed only for the check and
  // the sending. The submit button is disabled while either field is blank or an action runs,
  // which also stops the Enter key from submitting.
  return (
    <form className="grid grid-cols-1 gap-3" onSubmit={join}>
      <div>
        <SubsectionTitle>{translate('Caisse principale')}</SubsectionTitle>
        <Note>
          {translate(
            "Pour ajouter cette caisse au café, demandez un code « Associer une caisse » sur la caisse principale (celle de l'écran cuisine).",
          )}
        </Note>
      </div>
      <FormGrid>
        <Field
          label={translate('Adresse de la caisse principale')}
          hint={translate('Exemple : 192.168.1.10:4318')}
        >
          {/* No pad of digits has the colon. */}
          <Input
            mono
            dir="ltr"
            inputMode="url"
            autoComplete="off"
            value={address}
            onChange={({ target }) => setAddress(target.value)}
          />
        </Field>
        <Field label={translate("Code d'association")}>
          <Input
            mono
            dir="ltr"
            autoComplete="off"
            spellCheck={false}
            value={code}
            onChange={({ target }) => setCode(target.value.toUpperCase())}
          />
        </Field>
      </FormGrid>
      <ButtonRow>
        <Button
          type="submit"
          size="touch"
          variant="primary"
          loading={actions.running === 'join'}
          disabled={actions.busy || address.trim() === '' || code.trim() === ''}
        >
          {translate('Rejoindre la caisse principale')}
        </Button>
      </ButtonRow>
    </form>
  );
}

export function MainTillLink({
  link,
  releasedUnheard = [],
  onChanged,
}: {
  link: Link;
  /** The numbers of the orders that would be nobody's if the till left now. */
  releasedUnheard: readonly string[] | undefined;
  /**
   * Asks the parent to read the till's state again; the new link and order numbers come back as
   * props.
   */
  onChanged: () => void;
}) {
  const [leaving, setLeaving] = useState(false);

  function askToLeave(): void {
    // The dialog opens at once instead of waiting for the reading. The order numbers are props, so
    // the warning can still appear or change while the dialog is open.
    setLeaving(true);
    // An order may have been handed over since the card was last read.
    onChanged();
  }

  // The state is read again whether leaving worked or failed, and `finally` passes a failure on,
  // so the dialog still receives it. The warning about orders is there only if the list has
  // entries: "T2-007" and "T2-009" are shown as "T2-007, T2-009", wrapped so that they keep their
  // order in a right-to-left language.
  return (
    <section className="grid grid-cols-1 gap-3">
      <div>
        <SubsectionTitle>{translate('Caisse principale')}</SubsectionTitle>
        <p>
          {translate('Reliée à la caisse principale')} <bdi className="font-semibold">{link.hubName}</bdi>{' '}
          <LeftToRight>({link.hubAddress})</LeftToRight>
        </p>
      </div>
      <LinkBadges link={link} />
      <LinkNotes link={link} />
      <ButtonRow>
        <Button size="touch" variant="danger" onClick={askToLeave}>
          {translate('Quitter le café')}
        </Button>
      </ButtonRow>
      {leaving && (
        <ConfirmDialog
          title={translate('Quitter le café ?')}
          action={translate('Quitter le café')}
          danger
          success={translate('Cette caisse a quitté le café')}
          onConfirm={() => multiTillApi.leave().finally(onChanged)}
          onClose={() => setLeaving(false)}
        >
          {translate(
            "Cette caisse redevient indépendante : elle ne voit plus les commandes des autres caisses et imprime ses tickets cuisine. Les commandes qu'elle tient restent à elle.",
          )}
          {releasedUnheard.length > 0 && (
            <Alert tone="warn" className="mt-3">
              {translate(
                "Ces commandes sont en train de changer de caisse, et la caisse principale ne l'a pas encore confirmé : {orders}. Si vous quittez pendant qu'elle ne répond pas, personne ne peut les encaisser avant son retour. Si elle ne revient pas, ressaisissez-les d'après le journal d'audit.",
                { orders: leftToRight(releasedUnheard.join(', ')) },
              )}
            </Alert>
          )}
        </ConfirmDialog>
      )}
    </section>
  );
}

function LinkBadges({ link: { status, secure, online, hubCloudMenu } }: { link: Link }) {
  // Undefined until the view is loaded, or when this till has applied no web menu version.
  const m = useCloudMenuView().view?.status?.appliedVersion;
  // Undefined when the main till reports no web menu; then no version badge is drawn.
  const n = hubCloudMenu?.version;
  // The warning needs two known versions that differ: 5 on the main till and 4 here warns, while 5
  // and 5, or 5 and unknown, gives the plain badge. Encryption and reachability are left out while
  // the link is pending, since they describe a link that is already confirmed.
  return (
    <div className="flex flex-wrap gap-2 *:whitespace-normal!">
      {n !== undefined &&
        (m && m !== n ? (
          <Badge tone="warn">
            {translate('Menu web de la caisse principale : version {n} — cette caisse : version {m}', {
              n,
              m,
            })}
          </Badge>
        ) : (
          <Badge>{translate('Menu web de la caisse principale : version {n}', { n })}</Badge>
        ))}
      {status === 'pending' ? (
        <Badge tone="warn">{translate('En attente de confirmation')}</Badge>
      ) : (
        <>
          <Badge tone={secure ? 'ok' : 'warn'}>
            {translate(secure ? 'Liaison chiffrée' : 'Non chiffré')}
          </Badge>
          <Badge dot tone={online ? 'ok' : 'bad'}>
            {translate(online ? 'En ligne' : 'Caisse principale injoignable')}
          </Badge>
        </>
      )}
    </div>
  );
}

function LinkNotes({ link: { status, verifyNumber, secure, hubId, online, lastError } }: { link: Link }) {
  // Returns early, so none of the notes about a working link can show before the main till has
  // confirmed.
  if (status === 'pending') {
    // Without a number the expression is false, and React draws nothing.
    return (
      verifyNumber !== null && (
        <Alert tone="brand">
          <p>{translate('Numéro à confirmer sur la caisse principale :')}</p>
          <LeftToRight className="font-bold text-3xl">{verifyNumber}</LeftToRight>
        </Alert>
      )
    );
  }
  // The encryption notes and the connection alerts are independent of each other. A last error
  // counts only while the link is online: offline with 'hub_refused' shows just the alert that the
  // main till does not answer, as the older error would mislead.
  return (
    <>
      {secure && hubId && (
        <Note>
          {translate(
            'Caisse principale reconnue par sa clé (kavru-{id}) : si son adresse change, cette caisse la retrouve seule sur le réseau.',
            { id: hubId },
          )}
        </Note>
      )}
      {!secure && (
        <Note>
          {translate("Cette liaison se chiffre d'elle-même dès que la caisse principale est à jour.")}
        </Note>
      )}
      {!online && (
        <Alert tone="warn">
          {translate(
            'La caisse principale ne répond pas : cette caisse continue de vendre et imprime elle-même ses tickets cuisine (« ÉCRAN HORS LIGNE »).',
          )}
        </Alert>
      )}
      {online && lastError === 'hub_refused' && (
        <Alert tone="warn">
          {translate(
            "La caisse principale refuse des commandes de cette caisse, qui imprime elle-même leurs tickets cuisine. Vérifiez que les deux appareils sont à la même heure : plus de 10 minutes d'écart suffisent.",
          )}
        </Alert>
      )}
      {online && lastError === 'clock_behind' && (
        <Alert tone="warn">
          {translate(
            "L'horloge de cette caisse retarde de plusieurs heures sur celle de la caisse principale. L'écran cuisine prendrait ses commandes pour d'anciennes : elle les imprime donc elle-même. Vérifiez la date et l'heure des deux appareils.",
          )}
        </Alert>
      )}
    </>
  );
}
