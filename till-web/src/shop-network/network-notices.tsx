/*
 * Holds the warnings and advice about the shop's network that the cards and dialogs for pairing
 * share. None of these components takes props or checks a condition: the caller decides when one
 * applies and mounts it.
 */
import { translate, translateWithBrand } from '../language/translate.ts';
import { Note } from '../ui/forms/setting-card.tsx';
import { Alert } from '../ui/notices.tsx';

/**
 * Shared by two warnings. It is a function so that the translation happens at each render, in the
 * language of that moment, and not once when the module loads.
 */
const privateNetworkStep = () =>
  translate(
    'Sous Windows, mettez le réseau Wi-Fi en « Privé » : Paramètres → Réseau et Internet → Wi-Fi → propriétés.',
  );

/**
 * KitchenScreenCard shows it when the security reading gives the network profile as 'public'.
 */
export function PublicNetworkWarning() {
  return (
    <Alert tone="warn">
      <p className="font-bold">
        {translate(
          'Réseau « Public » : les tablettes et les autres caisses ne peuvent pas joindre cette caisse.',
        )}
      </p>
      <p>{privateNetworkStep()}</p>
    </Alert>
  );
}

/**
 * The last step speaks of the address shown above, so this has to be rendered below the list of
 * addresses, as KitchenScreenCard does after its Listener.
 */
export function NeverContactedWarning() {
  return (
    <Alert tone="warn">
      <p className="font-bold">{translate("Aucun écran n'a encore contacté la caisse")}</p>
      <ol className="list-decimal ps-5">
        <li>{privateNetworkStep()}</li>
        <li>
          {translateWithBrand('Autorisez {brand} sur les réseaux privés quand le pare-feu le demande.')}
        </li>
        <li>
          {translate("Ouvrez sur la tablette l'adresse affichée ci-dessus, sur le même Wi-Fi que la caisse.")}
        </li>
      </ol>
    </Alert>
  );
}

export function AddressChangedWarning() {
  return (
    <Alert tone="warn">
      {translate(
        "L'adresse de la caisse a changé. Les écrans restés allumés la retrouvent seuls ; un écran qui affiche « Caisse injoignable » s'associe de nouveau avec le QR code. Réservez une adresse fixe (réservation DHCP) pour la caisse dans votre box.",
      )}
    </Alert>
  );
}

/**
 * LiveCode puts this where the QR codes would be: without an address there is no link to encode.
 * The code itself stays visible above it.
 */
export function NoAddressWarning() {
  return (
    <Alert tone="warn">
      {translate('Aucune adresse réseau local : branchez la caisse au Wi-Fi de la boutique.')}
    </Alert>
  );
}

export function WifiAdvice() {
  return <Note>{translate('Utilisez un Wi-Fi protégé par mot de passe, réservé au personnel.')}</Note>;
}

/**
 * The first sentence is the same text as in WifiAdvice and so shares its translation; rewording
 * one means rewording the other. The explicit space is needed because JSX drops the line break
 * between two expressions.
 */
export function KitchenScreenAdvice() {
  return (
    <div className="grid gap-2 rounded-key bg-counter p-3">
      <Note>
        {translate('Utilisez un Wi-Fi protégé par mot de passe, réservé au personnel.')}{' '}
        {translate("L'écran ne reçoit que les tickets cuisine : ni montants, ni clients, ni réglages.")}
      </Note>
      <Note>
        {translate(
          "Les écrans et les autres caisses parlent à cette caisse de façon chiffrée. Réservez-lui tout de même une adresse fixe : un écran éteint pendant un changement d'adresse doit être associé de nouveau.",
        )}
      </Note>
      <Note>
        {translate(
          'Pour garder la tablette allumée : Paramètres → Options pour les développeurs → « Rester activé pendant la charge », et laissez-la branchée.',
        )}
      </Note>
    </div>
  );
}
