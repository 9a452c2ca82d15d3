export class KitchenTicketNotFoundError extends Error {
  readonly ticketId: string;
  constructor(ticketId: string) {
    super(`kitchen ticket ${ticketId} not found`);
    this.ticketId = ticketId;
  }
}

export class KitchenTicketStateError extends Error {
  readonly ticketId: string;
  readonly delivery: string;
  constructor(ticketId: string, delivery: string) {
    super(`kitchen ticket ${ticketId} is ${delivery}: a later revision replaced it`);
    this.ticketId = ticketId;
    this.delivery = delivery;
  }
}

export class KitchenStationNotFoundError extends Error {
  readonly orderId: string;
  readonly station: string;
  constructor(orderId: string, station: string) {
    super(`no kitchen ticket for order ${orderId} at station ${station}`);
    this.orderId = orderId;
    this.station = station;
  }
}

export class KitchenStationOnScreenError extends Error {
  constructor() {
    super("this station's tickets go to the kitchen screen: Reçu and Prêt are pressed there");
  }
}

export class KitchenStationCancelledError extends Error {
  constructor() {
    super('the order is cancelled at this station');
  }
}

export class KitchenTicketUndeliveredError extends Error {
  constructor() {
    super('the kitchen ticket has not reached the kitchen yet');
  }
}

export class KitchenStationChangedError extends Error {
  readonly revision: number;
  constructor(revision: number) {
    super(`the order changed since it was displayed (now revision ${revision})`);
    this.revision = revision;
  }
}

export class CafeOrderClosedError extends Error {
  constructor() {
    super('the order is cancelled or already handed over');
  }
}

export class InvalidPhoneError extends Error {
  constructor() {
    super('the phone number must be a Moroccan mobile number (06 or 07 followed by 8 digits)');
  }
}

export class KdsDisabledError extends Error {
  constructor(message = 'the kitchen screen is not enabled') {
    super(message);
  }
}

export class CustomerDisplayLanOffError extends Error {
  constructor(message = 'the customer display on the network is not enabled') {
    super(message);
  }
}
