/*
 * Shows an issued pairing code with its remaining time, a QR code and a readable link for each
 * address of the till, and a warning once attempts have been refused. It has no clock and no
 * polling: `now` and the attempts come from the caller, and the countdown moves when they do. The
 * QR pictures are drawn in the browser from the link.
 */
import { useApiData } from '../api/api-data.ts';
import { useBrand } from '../base/brand.ts';
import { translate } from '../language/translate.ts';
import { Alert } from '../ui/notices.tsx';
import { LeftToRight } from '../ui/values/left-to-right.tsx';
import { NoAddressWarning, WifiAdvice } from './network-notices.tsx';
import { codeCountdown, formatPairingCode, type IssuedCode, pairingLink } from './pairing.ts';

/**
 * The margin counts QR modules, the width pixels. The width also sizes the box around the picture,
 * so the layout does not jump when the picture arrives.
 */
const QR_CODE = { margin: 1, width: 176 };

/** A code that waits for its device: to be typed, or scanned with the address. */
export function LiveCode({
  issued,
  now,
  instruction,
  failedAttempts: n,
  failedIps,
}: {
  issued: IssuedCode;
  now: number;
  instruction: string;
  failedAttempts: number;
  failedIps: readonly string[];
}) {
  // One port serves all the addresses. Each address yields two links: the QR code's carries the
  // code and the brand's id, while the one printed beneath leaves them out because the code is
  // typed by hand.
  const { code, expiresAt, addresses, port } = issued;
  const brand = useBrand();
  const ips = failedIps.join(', ');
  return (
    <>
      <p>{instruction}</p>
      <div className="flex flex-wrap items-baseline justify-center gap-x-4 rounded-panel bg-counter p-3">
        <PairingCode code={code} />
        <span role="timer" aria-label={translate('Temps restant')} className="numeric text-ink-soft">
          {translate('expire dans {time}', { time: codeCountdown(expiresAt, now) })}
        </span>
      </div>
      {addresses.length === 0 ? (
        <NoAddressWarning />
      ) : (
        <ul aria-label={translate('Adresses de la caisse')} className="flex flex-wrap justify-center gap-4">
          {addresses.map((address) => (
            <li key={address} className="grid justify-items-center gap-1">
              <PairingQrCode link={pairingLink(address, port, code, brand.id)} />
              <LeftToRight className="text-sm">{pairingLink(address, port)}</LeftToRight>
            </li>
          ))}
        </ul>
      )}
      {n > 0 && (
        <Alert tone="warn">
          {translate(n === 1 ? '1 tentative refusée (IP {ips})' : '{n} tentatives refusées (IP {ips})', {
            n,
            ips,
          })}
        </Alert>
      )}
      <WifiAdvice />
    </>
  );
}

/**
 * The formatting is for reading only; the QR link is built from the plain `code`.
 */
export function PairingCode({ code }: { code: string }) {
  return <LeftToRight className="font-bold text-3xl tracking-widest">{formatPairingCode(code)}</LeftToRight>;
}

function PairingQrCode({ link }: { link: string }) {
  // The library is loaded when the first QR code is needed, not with the page. It returns the
  // picture as a data URL, which goes straight into `src`; until then the box stays empty. The
  // link is the dependency, so a new code gives a new picture.
  const { data: picture } = useApiData(async () => (await import('qrcode')).toDataURL(link, QR_CODE), [link]);
  return (
    <div style={{ width: QR_CODE.width, height: QR_CODE.width }}>
      {picture && <img src={picture} alt={translate("QR code d'association")} className="size-full" />}
    </div>
  );
}
