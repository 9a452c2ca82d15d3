import { b64, unb64 } from '@kavru/domain/shop-network/base64url';
import type { Channel } from '@kavru/domain/shop-network/channel-keys';

// Values that were computed apart from this code. Paired devices rely on every byte.

export const CERTIFICATE = {
  signedPartSha256: '97564045a4cce114cb5938a5dd68038d9339da6d91501100089efa9d704ee0ec',
  certificate:
    'MIIBJjCBzqADAgECAhABAgMEBQYHCAkKCwwNDg8QMAoGCCqGSM49BAMCMBUxEzARBgNVBAMMCmthdnJ1LXRpbGwwIBcNMjYwMjI4MDgzMDE1WhgPMjEyNjAzMDIwODMwMTVaMBUxEzARBgNVBAMMCmthdnJ1LXRpbGwwWTATBgcqhkjOPQIBBggqhkjOPQMBBwNCAAQCF+YX8LZEOSgnj5aZnmmiOk8sFSvfbWzfZuW4AoLU7RlKfevLl3EtLdo8qFqodlpW9F/HWFmWUvKJfGUwbleUMAoGCCqGSM49BAMCA0cAMEQCIBv4Yb3PwXyTtISK4NrKDChTP602vrdQFxh8o8je3SfsAiBzT5G/K6HuHSavAMyG5ZYGMXwVEQ+NYxz/aPThYQgYIQ==',
};
export const HUB = 'tiqOb401saW7qStqeNxr3cI8edZL2Wi7CZtmmC_yl80';
export const SCREEN = {
  screenId: '3f0c9a52-7d1e-4b6a-8c2d-5e9f10a1b2c3',
  kind: 'kitchen' as const,
  stations: ['cuisine'],
  label: 'Chaud',
};

export const VECTOR = {
  codeKey: 'SpoEofTc8JwJ3udTx0EV-QO4bH3NLa5u2kXA7a5OrU8',
  pairT: 'fTSkgV-muYJTXmCvO9m0lVaBYIDxZB_4HSt8iugmikQ',
  pairH: 'D6poTtKIZ7l_Smot7l34zpdOdrcBjj8iocTPJnhXDyA',
  pairProof: 'd-A81LGrXegYH_vTLArE7x4ilV7PSP1BPa4gl5G5T-0',
  pairDh: 'W4W3mw9WtNOcxw3K2fIXRIMdAoB-uwHw92aBjt_1cz8',
  pairAnswerKey: 'xu7PoUb99FBUCYhvNVXCZ70JPRndajKjiVtaxgCuvJY',
  pairAnswer:
    '6v94LHBtuwfqQRzfvFX3eqPwZ9OCL_BYJ6RQXk8RITD9tyuTvQHnTLClMsFjYOg_JBiD9pDq4GQVuqnDEYkE0xoSTgRL9uIdNGXytXL3Hx_794iTaCBlbvlrpG7_x2SIw2PrGwzLxJlkBfpgMP0M0vXQtJJvSOYZSrh0nVRyiLhx0QOW4AY3Q_4rQFWc',
  channelKey: 'Vwz3uHPoxU3r7wpEN107W9d_UljjI6zmsGPlvECgZ_g',
  authKey: 'UDuXlTC1eUfH-27Zt7dHZ-W1tjv4cMcy9lhOMf2io7U',
  eT: 'BPXykWLDGo3voY5udCIk7oBvwXGKJ4voWbpWIEArjzo',
  eH: 'WdkiVHNFHv_-azbbyu_b97GJXeYghFCaf1tYvwHQZBg',
  handshakeProof: 'vrxMCY6zSNAZzR4ayR-fL3gkjlFxZVy6kiHz5MjZw8o',
  handshakeAnswer: '5-7bGoE3IL8nAHYGhdUApTw25LIfDFWARSq6tiUBwXE',
  dh: 'Zd5HeNlksQ3cGzOPBjZS59i-e9csH3NEAwsUzimLgBk',
  c2s: 'mUIkxmY6wBGtEuqqZJ3-AhZKSpwoRRRpjqp9QhhrI0c',
  s2c: 'nxpFZUe-y4C5H3EGuHqPUrSXfOtJq5r25MyMSdKyrBY',
  request1: 'vXp2zJUGpT7MOht4pIisfj7DD-NDoOZEry-KcvbM_EbvQ48VDPuAC247OAmn',
  answer1: '8Y8zjxT0fFfJNnrAy-LKoOUoWUZQDh9_IRAyU37KM5JO9ymRJAhW0-ySPoUBJzImtX9TKcNjrGY',
  request300: 'YvYQjw7HlY9SKeKeD-pDObHIjy3yskU6WC-R-y1r6dgpVXqlebwvfCUM1ePMSNOq46CHGoSsan6Y',
  answer300: 'lKaEfw-IqBoRj1slKCRBhw6HIqYDAuZ0HJDogfWLR_D0SDCN0CxORWOJoRpONVUN608gD8FMu4VpDkzGVG9nqXI',
  revokedProof: 'HeOkMa-qw7auiTcmqI8m9oFr2ee5e9qicUPjrgZZ1q0',
  upgradeKey: '3nIbeGxXKbWgMK2LcSC9KMky5zPp0Yw5jeibhUa2sLg',
  upgradeAnswer: '41bQZx1NYrZ2_XG0D72PV9z8tuOKfHB3eN6e22yR8kw',
  moveProof: 'UFaFBuyPqWm2uUlP5gMUG0V1I4p_ZNUQXdDV-jki02k',
  moveAnswerKey: 'j2KvibvBvlJUQH6MUBQH_DQJUObj6XdP7MycUHswyLs',
  moveAnswer:
    'Hs34VXoGs73MpZZ0FzoM5qFE7ZBitIcGtmaSm3zBFCde_rsBJiuS83N8tKJuw-XbCBwlZODXzDURiS5WH67B2uXjnIQRCA67eOcOblgmK4XtPrubyc4b88j5tJwYyA4Q6jdN6eHjVAtYQ6DwcP_YePcJlx-kgncj-NaV',
  moveScreenKey: 'c1LfnguY0hX7kFw_Pl9Kw2ZVcJ_9olnLSj_AAeHeUMs',
  tillPairProof: '6wTGGZOaJcaCLjENOptunA7Vfq_s4p472ExVf25aZyw',
  tillPairAnswer: '9sEUwJreGG0Q_DL2BmTM2s1e3eC7hwUp3-k4p0y8Ckw',
  tillUpgradeProof: 'ELqPE4vFNM1JmZKEQAY1XQIblYgze19CJWdj2MiRdPU',
  tillUpgradeAnswer: '8WKatIbS98EC0Vb8F-qBHO3c9oggE_cruBRGw-svMfA',
  tillSyncMac: '0ALBAy-voL-NklawWF8dJ1CZlNCMots721Cz-ugEbj0',
};

export const filled = (byte: number, length = 32) => new Uint8Array(length).fill(byte);

/** The same values, as one end's ciphers make them. `codeKey` is that of "abcd-2345". */
export function vectorBy(channel: Channel, codeKey: Uint8Array): typeof VECTOR {
  const [hub, { screenId }] = [HUB, SCREEN];
  const meet = (tablet: number, till: number) => {
    const [own, other] = [channel.x25519Pair(filled(tablet)), channel.x25519Pair(filled(till))];
    return { hub, screenId, eT: own.e, eH: other.e, dh: channel.x25519(own.privateKey, unb64(other.e))! };
  };
  const [pairing, meeting] = [meet(0x21, 0x22), meet(0x31, 0x32)];
  const { dh, eT, eH } = meeting;
  const pairAnswerKey = channel.pairAnswerKey(pairing.dh, codeKey, pairing);
  const channelKey = channel.pairScreenKey(pairing.dh, codeKey, pairing);
  const authKey = channel.authKey(channelKey, meeting);
  const { c2s, s2c } = channel.sessionKeys(dh, authKey, meeting);
  const session = { sid: b64(filled(0x51, 16)), c2s, s2c };
  const upgradeKey = channel.upgradeKey(dh, b64(filled(0x61)), meeting);
  const ticket = filled(0x71);
  const moveAnswerKey = channel.moveAnswerKey(dh, ticket, meeting);
  const [till, linkKey] = [b64(filled(0x81)), b64(filled(0x91))];
  const bytes = {
    codeKey,
    pairDh: pairing.dh,
    pairAnswerKey,
    channelKey,
    authKey,
    dh,
    c2s,
    s2c,
    upgradeKey,
    moveAnswerKey,
    pairProof: channel.pairProof(codeKey, pairing),
    pairAnswer: channel
      .pairEnvelope(pairAnswerKey, hub)
      .seal(JSON.stringify({ ...SCREEN, verifyNumber: 42 })),
    handshakeProof: channel.handshakeProof(authKey, meeting, b64(filled(0x41, 16))),
    handshakeAnswer: channel.handshakeAnswer(authKey, meeting, session.sid),
    request1: channel.requestEnvelope(session, 1).seal('{"m":"GET","p":"/kds/api/me"}'),
    answer1: channel.answerEnvelope(session, 1).seal('{"s":401,"b":{"error":"screen_pending"}}'),
    request300: channel.requestEnvelope(session, 300).seal('{"m":"POST","p":"/kds/api/unpair","b":{}}'),
    answer300: channel.answerEnvelope(session, 300).seal('{"s":429,"b":{"error":"too_many_requests"},"r":1}'),
    revokedProof: channel.revokedProof(authKey, meeting),
    upgradeAnswer: channel.upgradeAnswer(upgradeKey, meeting),
    moveProof: channel.moveProof(ticket, meeting, '192.168.1.5:4318'),
    moveAnswer: channel.moveEnvelope(moveAnswerKey, meeting).seal(JSON.stringify(SCREEN)),
    moveScreenKey: channel.moveScreenKey(dh, ticket, meeting),
    tillPairProof: channel.tillPairProof(codeKey, hub, till),
    tillPairAnswer: channel.tillPairAnswer(codeKey, hub, till, screenId),
    tillUpgradeProof: channel.tillUpgradeProof(linkKey, hub, till),
    tillUpgradeAnswer: channel.tillUpgradeAnswer(linkKey, hub, till),
    tillSyncMac: channel.tillSyncMac(linkKey, 'oaGhoaGhoaGhoaGhoaGhoaGh', '{"api":1}'),
  };
  const texts = Object.fromEntries(Object.entries(bytes).map(([name, value]) => [name, b64(value)]));
  return { ...(texts as Record<keyof typeof bytes, string>), pairT: pairing.eT, pairH: pairing.eH, eT, eH };
}
