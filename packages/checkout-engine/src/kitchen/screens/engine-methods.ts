/*
 * Gathers the operations on kitchen screens into one object, each under the name of the function
 * behind it. The wrapper follows the function's first parameter: `lanIdentity` takes a `Db` and
 * gets `withDb`, `issueKdsPairingCode` takes an `EngineContext` and gets `withContext`. In a
 * screen's life the calls build on each other: a code is issued, one of the two pairing methods
 * spends it and leaves a pending screen, and that screen then waits for confirmation.
 */
import { withContext, withDb } from '../../contexts.ts';
import { openOrdersOfTill } from '../../order-book/orders-in-words.ts';
import { lanIdentity } from './lan-identity.ts';
import { pairKdsScreen, pairKdsScreenSecure } from './pair-screen.ts';
import { cafeTillMacKey, kdsTillPeer, ordersOfUnpairedTill } from './paired-tills.ts';
import { cancelKdsPairingCode, issueKdsPairingCode } from './pairing-codes.ts';
import { getKdsSecurity, setKdsRequireSecure } from './require-secure.ts';
import { authenticateKdsScreen, recordKdsCredentialConflict } from './screen-access.ts';
import { autoRevokeIdleKdsScreens, noteKdsActivityDay, touchKdsScreen } from './screen-presence.ts';
import {
  confirmKdsScreen,
  expirePendingKdsScreens,
  listKdsScreens,
  refuseKdsScreen,
  revokeKdsScreen,
  selfRevokeKdsScreen,
  setKdsScreenStations,
} from './screen-registry.ts';
import {
  confirmKdsChannel,
  kdsChannelOf,
  kdsRevokedChannelKey,
  rekeyKdsScreen,
  secureKdsScreen,
} from './secure-channels.ts';

/**
 * `withDb` does not mean read-only: `lanIdentity` inserts a row on its first use. Functions such
 * as `setKdsRequireSecure` need the whole context because they also write audit events through
 * `ctx.audit`, so one that starts to audit has to change its wrapper too.
 */
export const kitchenScreenMethods = {
  lanIdentity: withDb(lanIdentity),
  issueKdsPairingCode: withContext(issueKdsPairingCode),
  cancelKdsPairingCode: withContext(cancelKdsPairingCode),
  pairKdsScreen: withContext(pairKdsScreen),
  pairKdsScreenSecure: withContext(pairKdsScreenSecure),

  listKdsScreens: withDb(listKdsScreens),
  confirmKdsScreen: withContext(confirmKdsScreen),
  refuseKdsScreen: withContext(refuseKdsScreen),
  expirePendingKdsScreens: withContext(expirePendingKdsScreens),
  revokeKdsScreen: withContext(revokeKdsScreen),
  selfRevokeKdsScreen: withContext(selfRevokeKdsScreen),
  setKdsScreenStations: withContext(setKdsScreenStations),

  getKdsSecurity: withDb(getKdsSecurity),
  setKdsRequireSecure: withContext(setKdsRequireSecure),
  kdsChannelOf: withDb(kdsChannelOf),
  kdsRevokedChannelKey: withDb(kdsRevokedChannelKey),
  secureKdsScreen: withContext(secureKdsScreen),
  confirmKdsChannel: withContext(confirmKdsChannel),
  rekeyKdsScreen: withContext(rekeyKdsScreen),
  kdsTillPeer: withDb(kdsTillPeer),
  cafeTillMacKey: withDb(cafeTillMacKey),
  openOrdersOfTill: withDb(openOrdersOfTill),
  ordersOfUnpairedTill: withDb(ordersOfUnpairedTill),

  authenticateKdsScreen: withDb(authenticateKdsScreen),
  recordKdsCredentialConflict: withContext(recordKdsCredentialConflict),
  touchKdsScreen: withDb(touchKdsScreen),
  noteKdsActivityDay: withDb(noteKdsActivityDay),
  autoRevokeIdleKdsScreens: withContext(autoRevokeIdleKdsScreens),
};
