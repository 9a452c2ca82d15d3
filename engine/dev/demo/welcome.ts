/*
 * Composes the text that tells a newcomer how to use the till just started, one version for a
 * first till and one for a till that joined it. Both build a list of headed paragraphs, leave out
 * those that do not apply, and hand the rest to one layout function. The tests find ports, PINs,
 * the authenticator page and the cloud address in this text by pattern, so its wording cannot
 * change without them.
 */
import type { Access } from './demo-folder.ts';
import { USUAL_CLOUD_URL } from './demos.ts';

// What every start prints, the twentieth like the first.

interface Running {
  /**
   * Without a slash at the end, since the layout appends /#/ to it.
   */
  tillUrl: string;
  /** A bare shop has none: its owner has not signed in yet. */
  authenticatorUrl: string | undefined;
  cloudUrl: string;
  folder: string;
  lan: boolean;
  isKitchenPortTaken: boolean;
}

/** A heading, and the lines beside it. */
type Paragraph = [heading: string, ...lines: string[]];

/**
 * The longest heading, "Kitchen screen", has 14 characters and so keeps two spaces before its
 * text. One of 16 or more would run straight into it.
 */
const HEADING_WIDTH = 16;

export function welcomeToFirstTill({ ownerPin, cashier, kitchenPort }: Access, running: Running): string {
  const { tillUrl, authenticatorUrl, cloudUrl, folder } = running;
  // Named only when it differs from the usual address, so that the printed command reaches the
  // right cloud as it stands.
  const cloudOption = cloudUrl === USUAL_CLOUD_URL ? '' : ` --cloud ${cloudUrl}`;
  return welcome(tillUrl, [
    cashier && ['Cashier', `${cashier.name}, PIN ${cashier.pin}. That is all it takes to sell.`],
    owner(ownerPin, authenticatorUrl),
    kitchenPort === undefined ? undefined : kitchenScreen(kitchenPort, running),
    [
      'Second till',
      'As the owner, get a code under "Caisses et magasins"; then, in another terminal:',
      `npm start -- --join CODE${cloudOption}`,
    ],
    data(folder),
  ]);
}

/**
 * Only the loopback address is swapped for localhost. A URL with another host is printed
 * unchanged.
 */
export function welcomeToJoinedTill(tillUrl: string, folder: string): string {
  // A browser shares its cookies between the ports of one host: signing in here would sign out of the first till.
  return welcome(tillUrl.replace('127.0.0.1', 'localhost'), [
    ['Staff', "Names, PINs and the owner's codes are those of the first till."],
    ['Its own', 'Drawer, stock, promotions and recipes stay with each till: goods come by transfer.'],
    ['In a café', '"Plusieurs caisses dans un café", under "Aide", tells how to link it to the first.'],
    [
      'A third till',
      'Open it in a private window: in one browser, two tills that joined sign each other out.',
    ],
    ['Next time', 'The same command opens this till again.'],
    data(folder),
  ]);
}

/**
 * Without a page to read codes from, the owner still has to set up an authenticator, so the text
 * explains the first sign-in instead.
 */
function owner(pin: string, authenticatorUrl: string | undefined): Paragraph {
  if (!authenticatorUrl) {
    return [
      'Owner',
      `PIN ${pin}. The first sign-in sets up an authenticator app; later ones ask for its code.`,
      'Without an app, keep the ten backup codes that it shows: each opens the till once.',
      'Adding a second till takes a code of the app.',
    ];
  }
  return [
    'Owner',
    `PIN ${pin}, then a code of six digits.`,
    `Without an authenticator app, read it at ${authenticatorUrl}`,
    'With one, give it the key on that page.',
  ];
}

/**
 * A taken port is reported first, since pairing instructions would lead to the other program.
 * Otherwise lan decides between an address for a tablet and one for this machine.
 */
function kitchenScreen(port: number, { lan, isKitchenPortTaken }: Running): Paragraph {
  if (isKitchenPortTaken) {
    return [
      'Kitchen screen',
      `Another program has its port ${port}. End that one and start again, or as the owner`,
      'give the screen another port under "Reçus et impression".',
    ];
  }
  return [
    'Kitchen screen',
    lan
      ? `http://ADDRESS:${port}/kds/ on a tablet; the till shows its ADDRESS with the code.`
      : `http://127.0.0.1:${port}/kds/ in another window. For a real tablet, start with --lan.`,
    'It asks for a code: as the owner, open "Reçus et impression" and press "Associer un écran",',
    'near the end of that page. Tick "Bar" too and give the screen a name. Type the code on the',
    'screen, confirm at the till, and press "Démarrer" on the screen.',
    'Until then the till warns in red that kitchen and bar have no screen. It also warns while the',
    'screen is hidden behind another window: keep the two side by side.',
    'Once it is paired, take an order: touch a free table and some dishes, and press "Envoyer".',
  ];
}

/**
 * Closes both texts. The tests wait for "Ctrl+C" as the sign that everything above it has been
 * printed.
 */
function data(folder: string): Paragraph {
  return ['Data', `${folder} (delete it to begin anew). Ctrl+C closes the till.`];
}

/**
 * Pads a heading to 16 columns and indents its further lines by as much: "Owner" gets 11 spaces,
 * the lines below it 16. Undefined paragraphs drop out before the joining, so they leave no blank
 * lines behind.
 */
function welcome(tillUrl: string, paragraphs: (Paragraph | undefined)[]): string {
  const texts = paragraphs
    .filter((paragraph) => paragraph !== undefined)
    .map(
      ([heading, ...lines]) => heading.padEnd(HEADING_WIDTH) + lines.join(`\n${' '.repeat(HEADING_WIDTH)}`),
    );
  return `\n${[`The till is open: ${tillUrl}/#/`, ...texts].join('\n\n')}\n`;
}
