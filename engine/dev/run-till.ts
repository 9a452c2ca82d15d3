import { fileURLToPath } from 'node:url';
import { messageOf } from '@kavru/domain/error-text';
import { startDevelopmentCloud } from './cloud/development-cloud.ts';
import { startAuthenticator } from './demo/authenticator.ts';
import { type CommandLine, readCommandLine, USAGE } from './demo/command-line.ts';
import { type DemoFolder, type FirstTill, type JoinedTill, takeFolder } from './demo/demo-folder.ts';
import { DEMOS, JOINED_TILL_PORT, portsAround } from './demo/demos.ts';
import { startEngine } from './demo/hosted-engine.ts';
import { freePortNear } from './demo/restaurant.ts';
import { newPin } from './demo/staff.ts';
import { welcomeToFirstTill, welcomeToJoinedTill } from './demo/welcome.ts';

// `npm start`: opens a demonstration with nothing but this repository. It stands in for the host application, and
// starts the stand-in for the cloud.

/** Seen from the bundle in engine/dist/dev. */
const at = (path: string): string => fileURLToPath(new URL(path, import.meta.url));

const BUILT = {
  main: at('../main.js'),
  webDir: at('../../../till-web/dist/till'),
  kdsDir: at('../../../till-web/dist/kds'),
};

try {
  const asked = readCommandLine(process.argv.slice(2), at('../../../.dev'));
  console.log(asked.help ? USAGE : await open(asked));
} catch (error) {
  console.error(messageOf(error));
  process.exit(1);
}

/** Gives the words that let a newcomer in. */
async function open(asked: CommandLine): Promise<string> {
  const folder = takeFolder(asked);
  const { till } = folder;
  return till.demo === 'joined' ? openJoinedTill(asked, folder, till) : openFirstTill(asked, folder, till);
}

async function openFirstTill(asked: CommandLine, folder: DemoFolder, till: FirstTill): Promise<string> {
  const demo = DEMOS[till.demo];
  const ports = portsAround(asked.port ?? demo.port);
  const cloud = await startDevelopmentCloud(folder.cloudDir, ports.cloud, { tenantName: demo.tenantName });
  // The other ports give way when they are taken. The kitchen's is a setting of the till, which its screens rely on.
  const kitchenPort = till.access?.kitchenPort;
  const isKitchenPortTaken = kitchenPort !== undefined && (await freePortNear(kitchenPort)) !== kitchenPort;
  const engine = await startEngine(BUILT, folder, { port: ports.till, cloudUrl: cloud.url, lan: asked.lan });

  let { access } = till;
  if (!access) {
    const ownerPin = newPin();
    await engine.enterShop('activate', { code: cloud.activationCode, pin: ownerPin });
    const furnished = await demo.furnish?.(await engine.tillUrl(), ownerPin, ports);
    access = { ownerPin, ...furnished };
    // Last of all: until here the folder counts as unfinished.
    folder.remember({ ...till, access });
  }

  const { ownerSecret } = access;
  return welcomeToFirstTill(access, {
    tillUrl: await engine.tillUrl(),
    authenticatorUrl: ownerSecret && (await startAuthenticator(ownerSecret, ports.authenticator)),
    cloudUrl: cloud.url,
    folder: folder.path,
    lan: asked.lan,
    isKitchenPortTaken,
  });
}

async function openJoinedTill(asked: CommandLine, folder: DemoFolder, till: JoinedTill): Promise<string> {
  const cloudUrl = asked.cloudUrl ?? till.cloudUrl;
  const engine = await startEngine(BUILT, folder, {
    port: asked.port ?? JOINED_TILL_PORT,
    cloudUrl,
    lan: asked.lan,
  });
  if (engine.isNew) {
    await engine.enterShop('join', { code: asked.joinCode }).catch(async (error) => {
      await engine.stop();
      folder.discardIfUnused();
      throw error;
    });
  }
  folder.remember({ ...till, cloudUrl });
  return welcomeToJoinedTill(await engine.tillUrl(), folder.path);
}
