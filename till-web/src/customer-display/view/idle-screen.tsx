/*
 * Fills the customer display between sales with the shop's name, a clock, a welcome with rotating
 * tips, featured products, a shop message and the accepted payment methods. A single clock reading
 * drives the time, the tip and the product, so no part keeps a timer or a position of its own. The
 * second language shapes the layout: Arabic gets its own block facing the French one, English is
 * set under or beside the French within one block.
 */
import type { Language } from '@kavru/domain/country-packs';
import { IconFileInvoice, IconListCheck, IconSpeakerphone } from '@tabler/icons-react';
import { use } from 'react';
import type { DisplayContext, FeaturedProduct } from '../../api/records/customer-display.ts';
import { useBrand } from '../../base/brand.ts';
import { INTL_LOCALES } from '../../language/source-texts.ts';
import { useEverySecond } from '../../ui/use-every-second.ts';
import { LookContext } from './display-look.ts';
import { Amount, Picture, ProductName } from './display-parts.tsx';
import { invoiceTip, TEXTS, UNIT_LABELS, type Words, words } from './display-texts.ts';
import { isKnownMethod, MethodIcon, MethodName } from './payment-methods.tsx';
import { Inline, Said, Stacked } from './two-languages.tsx';

/** For the tips and for the featured products. */
const TURN_MS = 8000;
/**
 * Only the first twelve products have a dot. Later ones still take their turn, with no dot lit
 * meanwhile.
 */
const DOTS_MAX = 12;

interface Tip {
  Icon: typeof IconListCheck;
  text: Words;
}

/**
 * waiting is true only before the first delivery, so the notice does not come back when a sale
 * ends and the screen turns idle again.
 */
export function CustomerDisplayIdle({ context, waiting }: { context: DisplayContext; waiting: boolean }) {
  const { second } = use(LookContext);
  const now = useEverySecond(Date.now);
  // Counted from the clock and not from when the screen opened, so nothing has to be stored or
  // reset. At 80 000 ms the turn is 10: of two tips the first shows, of three products the second.
  const turn = Math.floor(now / TURN_MS);
  // These defaults apply to undefined alone. A context that sends null for buyerId therefore turns
  // the invoice tip off, even with Arabic as the second language, where leaving it out would give
  // 'ICE'.
  const {
    featured = [],
    accepts = ['cash', 'card'],
    message,
    buyerId = second === 'ar' ? 'ICE' : null,
  } = context;
  // The receipt tip is there in every case, so the list is never empty and the remainder below
  // always finds an entry.
  const tips: Tip[] = [
    ...(buyerId ? [{ Icon: IconFileInvoice, text: invoiceTip(buyerId) }] : []),
    { Icon: IconListCheck, text: TEXTS.checkTip },
  ];
  const tip = tips[turn % tips.length]!;
  return (
    <div className="flex h-full flex-col gap-5 p-10 pb-8 portrait:p-6 portrait:pb-12">
      <ShopAndClock context={context} now={now} />
      {waiting && (
        <p className="self-center rounded-full bg-night-raised px-6 py-2 text-lg">
          <Inline words={TEXTS.waiting} />
        </p>
      )}
      <div className="flex min-h-0 grow items-center justify-center gap-10 portrait:flex-col portrait:gap-5">
        {second === 'ar' ? <Welcome language="fr" tip={tip} /> : <WelcomeWithEnglish tip={tip} />}
        {featured.length > 0 && <Featured products={featured} place={turn % featured.length} />}
        {second === 'ar' && <Welcome language="ar" tip={tip} />}
      </div>
      {message && (
        <p className="flex items-center justify-center gap-4 rounded-panel bg-brand-deep px-6 py-3 font-semibold text-xl">
          <IconSpeakerphone aria-hidden className="size-7 shrink-0" />
          <span dir="auto" className="wrap-anywhere">
            {message}
          </span>
        </p>
      )}
      <AcceptedMethods methods={accepts} />
    </div>
  );
}

function ShopAndClock({
  context: { storeName, storeAddress },
  now,
}: {
  context: DisplayContext;
  now: number;
}) {
  const { productName } = useBrand();
  // Both the order of the parts and the month names follow the locale, so each language formats
  // the date itself instead of sharing one pattern.
  const day = (language: Language) =>
    new Date(now).toLocaleDateString(INTL_LOCALES[language], {
      weekday: 'long',
      day: 'numeric',
      month: 'long',
    });
  // French writes weekdays in lower case, which looks wrong at the start of a line: 'lundi 3 mars'
  // becomes 'Lundi 3 mars'. The other two are used as they come.
  const french = day('fr').replace(/^./, (letter) => letter.toUpperCase());
  return (
    <header className="flex justify-between gap-8">
      <div className="min-w-0">
        <h1 dir="auto" className="wrap-anywhere line-clamp-2 font-extrabold text-amount leading-tight">
          {storeName || productName}
        </h1>
        {storeAddress && (
          <p dir="auto" className="text-on-night-soft text-xl">
            {storeAddress}
          </p>
        )}
      </div>
      <div className="shrink-0 text-end text-xl">
        <p className="numeric font-bold text-[4rem] leading-none">
          {new Date(now).toLocaleTimeString(INTL_LOCALES.fr, { hour: '2-digit', minute: '2-digit' })}
        </p>
        <Stacked words={words(french, day('ar'), day('en'))} className="items-end" />
      </div>
    </header>
  );
}

/**
 * Shared by both welcome variants, so that switching the second language keeps the same
 * proportions and type sizes.
 */
const BLOCK = 'flex min-w-0 flex-col gap-4 landscape:flex-1 portrait:w-full portrait:gap-1';
const WELCOME = 'font-semibold text-2xl text-signal-ok leading-normal';
const TRUST = 'font-extrabold text-[2.75rem] leading-tight portrait:text-2xl';

/**
 * The tip's key is its French text, which makes React build a new paragraph when the tip changes
 * and so lets its entry effect run again. The set heights keep a longer tip from moving the rest.
 */
function Welcome({ language, tip: { Icon, text } }: { language: Language; tip: Tip }) {
  // The page around it is marked as French and left-to-right, so the Arabic block must state its
  // own language and direction.
  return (
    <section lang={language} dir={language === 'ar' ? 'rtl' : 'ltr'} className={BLOCK}>
      <p className={WELCOME}>{TEXTS.welcome[language]}</p>
      <h2 className={TRUST}>{TEXTS.trust[language]}</h2>
      <p
        key={text.fr}
        className="display-rise flex gap-3 text-on-night-soft text-xl leading-normal landscape:h-28 portrait:h-16"
      >
        <Icon aria-hidden className="mt-1 size-6 shrink-0" />
        {text[language]}
      </p>
    </section>
  );
}

/**
 * English reads in the same direction as French, so one block can hold both and only the tip needs
 * a frame of its own.
 */
function WelcomeWithEnglish({ tip: { Icon, text } }: { tip: Tip }) {
  return (
    <section className={`${BLOCK} max-w-3xl`}>
      <p className={WELCOME}>
        {TEXTS.welcome.fr} · <Said words={TEXTS.welcome} language="en" />
      </p>
      <h2 className={TRUST}>
        <Stacked words={TEXTS.trust} />
      </h2>
      <p
        key={text.fr}
        className="display-rise mt-3 flex min-h-32 items-center gap-4 rounded-panel bg-night-raised px-5 text-xl"
      >
        <Icon aria-hidden className="size-8 shrink-0" />
        <Stacked words={text} />
      </p>
    </section>
  );
}

function Featured({ products, place }: { products: readonly FeaturedProduct[]; place: number }) {
  // place must be below the number of products. The caller ensures this by taking the remainder,
  // and by not drawing this part for an empty list, where the remainder would be NaN.
  const product = products[place]!;
  // An unlisted unit gives undefined, and the price then stands without a slash and unit.
  const unit = UNIT_LABELS.get(product.unit);
  return (
    <section className="flex max-h-[30rem] min-h-0 w-[22rem] flex-col gap-3 text-center landscape:h-full portrait:grow">
      <div key={place} className="display-rise flex min-h-0 grow flex-col rounded-panel bg-night-raised p-4">
        <Picture url={product.image} className="mb-2 min-h-0 grow" />
        <p className="font-semibold text-signal-ok">
          <Inline words={TEXTS.featured} />
        </p>
        <div>
          <ProductName product={product} />
        </div>
        <p className="font-extrabold text-2xl">
          <Amount value={product.price} withMark />
          {unit && <span className="font-normal text-base"> / {unit}</span>}
        </p>
      </div>
      {products.length > 1 && (
        <div aria-hidden className="flex justify-center gap-2">
          {products.slice(0, DOTS_MAX).map((other) => (
            <span
              key={`${other.name}${other.image}`}
              className={`size-2 rounded-full ${other === product ? 'bg-on-night' : 'bg-on-night/25'}`}
            />
          ))}
        </div>
      )}
    </section>
  );
}

/**
 * Methods keep the order in which the till sent them. Unknown ones are dropped here, since they
 * would otherwise appear as a card icon with no name beside it.
 */
function AcceptedMethods({ methods }: { methods: readonly string[] }) {
  // With Arabic the heading is split over both ends of the row, French first and Arabic last; with
  // English both stand together at the start.
  const { second } = use(LookContext);
  return (
    <footer className="flex items-center justify-between gap-x-6 gap-y-2 border-on-night/15 border-t pt-4 text-lg portrait:flex-wrap">
      <h2 className="shrink-0 font-semibold">
        {second === 'en' ? <Stacked words={TEXTS.accepted} /> : TEXTS.accepted.fr}
      </h2>
      <ul className="flex grow flex-wrap justify-center gap-2 portrait:order-last portrait:w-full">
        {methods.filter(isKnownMethod).map((method) => (
          <li key={method} className="flex items-center gap-2 rounded-full bg-night-raised px-4 py-2">
            <MethodIcon method={method} className="size-6" />
            <MethodName method={method} />
          </li>
        ))}
      </ul>
      {second === 'ar' && <Said words={TEXTS.accepted} language="ar" className="shrink-0 font-semibold" />}
    </footer>
  );
}
