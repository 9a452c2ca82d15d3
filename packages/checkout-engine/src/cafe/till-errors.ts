import { CAFE_TILL_MAX } from './till-role.ts';

export class CafeTillIsSecondaryError extends Error {
  constructor() {
    super("this till is a secondary till of a café hub: its kitchen screen is the hub's");
  }
}

export class CafeTillIsHubError extends Error {
  constructor() {
    super('this till is the café hub: unpair its tills before joining another hub');
  }
}

export class CafeHubHasSecondariesError extends Error {
  readonly tills: number;

  constructor(tills: number) {
    super(`the café hub has ${tills} paired till(s): unpair them before switching the kitchen screen off`);
    this.tills = tills;
  }
}

export class CafeTillLimitError extends Error {
  constructor() {
    super(`a café has at most ${CAFE_TILL_MAX} tills`);
  }
}

export type TillRefusal = 'identity' | 'tenant' | 'outlet' | 'register' | 'limit';

export class CafeTillRefusedError extends Error {
  readonly reason: TillRefusal;

  constructor(reason: TillRefusal) {
    super(`this till cannot pair with the café hub (${reason})`);
    this.reason = reason;
  }
}
