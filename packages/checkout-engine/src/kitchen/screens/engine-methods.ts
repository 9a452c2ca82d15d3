import { reads, writes } from '../../contexts.ts';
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

export const kitchenScreenMethods = {
  lanIdentity: reads(lanIdentity),
  issueKdsPairingCode: writes(issueKdsPairingCode),
  cancelKdsPairingCode: writes(cancelKdsPairingCode),
  pairKdsScreen: writes(pairKdsScreen),
  pairKdsScreenSecure: writes(pairKdsScreenSecure),

  listKdsScreens: reads(listKdsScreens),
  confirmKdsScreen: writes(confirmKdsScreen),
  refuseKdsScreen: writes(refuseKdsScreen),
  expirePendingKdsScreens: writes(expirePendingKdsScreens),
  revokeKdsScreen: writes(revokeKdsScreen),
  selfRevokeKdsScreen: writes(selfRevokeKdsScreen),
  setKdsScreenStations: writes(setKdsScreenStations),

  getKdsSecurity: reads(getKdsSecurity),
  setKdsRequireSecure: writes(setKdsRequireSecure),
  kdsChannelOf: reads(kdsChannelOf),
  kdsRevokedChannelKey: reads(kdsRevokedChannelKey),
  secureKdsScreen: writes(secureKdsScreen),
  confirmKdsChannel: writes(confirmKdsChannel),
  rekeyKdsScreen: writes(rekeyKdsScreen),
  kdsTillPeer: reads(kdsTillPeer),
  cafeTillMacKey: reads(cafeTillMacKey),
  openOrdersOfTill: reads(openOrdersOfTill),
  ordersOfUnpairedTill: reads(ordersOfUnpairedTill),

  authenticateKdsScreen: reads(authenticateKdsScreen),
  recordKdsCredentialConflict: writes(recordKdsCredentialConflict),
  touchKdsScreen: reads(touchKdsScreen),
  noteKdsActivityDay: reads(noteKdsActivityDay),
  autoRevokeIdleKdsScreens: writes(autoRevokeIdleKdsScreens),
};
