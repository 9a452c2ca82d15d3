/*
 * Builds the table by which a thrown error becomes an HTTP answer: a status, a code and the names
 * of the error's properties that go with it. Two helpers make the rows as pairs of class and
 * answer, and the Map is built from them once, when the module loads. One helper takes a code
 * written by hand and property names that the compiler checks against the class; the other takes a
 * status and many classes and derives each code from the class's name. The key is the class
 * itself, so two classes of the same name from different modules are not confused. A class listed
 * twice keeps its later row.
 */
import {
  CafeOrderNotFoundError,
  CafeOrderNotOpenError,
  CafeOrderPriceChangedError,
  CafeSaleUseCafeRefundError,
} from '@kavru/checkout-engine/cafe/order-errors';
import { CafePackDisabledError } from '@kavru/checkout-engine/cafe/pack-switch';
import {
  CafeLineIdDuplicateError,
  KitchenNoteTooLongError,
  ProductSoldOutError,
} from '@kavru/checkout-engine/cafe/pricing-plan';
import { NotifyConsentRequiredError } from '@kavru/checkout-engine/cafe/ready-notices';
import { BarcodeProfileError } from '@kavru/checkout-engine/catalogue/barcode-profiles';
import { FamilyNotFoundError, VariantConflictError } from '@kavru/checkout-engine/catalogue/families';
import { BarcodeCheckDigitError } from '@kavru/checkout-engine/catalogue/scale-labels';
import { TaxModeRateInvalidError } from '@kavru/checkout-engine/catalogue/tax-categories';
import * as customers from '@kavru/checkout-engine/customers/errors';
import {
  CustomerGroupPricingError,
  UnknownCustomerGroupError,
} from '@kavru/checkout-engine/customers/price-groups';
import * as engine from '@kavru/checkout-engine/errors';
import { MoneyAccountNotFoundError } from '@kavru/checkout-engine/expenses/money-accounts';
import * as loyalty from '@kavru/checkout-engine/loyalty/errors';
import { PrivacyPolicyInvalidError } from '@kavru/checkout-engine/privacy/policy';
import {
  IngredientCountRequiredError,
  IngredientLotTrackedError,
} from '@kavru/checkout-engine/recipes/errors';
import { RestaurantJoinOpenChecksError } from '@kavru/checkout-engine/restaurant/errors';
import { CheckNotYoursError } from '@kavru/checkout-engine/restaurant/own-tables';
import { TipInvalidError } from '@kavru/checkout-engine/sales/tender-settlement';
import { TipReversalRefusedError, TipsDisabledError } from '@kavru/checkout-engine/sales/tips';
import * as serials from '@kavru/checkout-engine/serials/errors';
import { CreditAllowanceInsufficientError } from '@kavru/checkout-engine/shared-tills/credit-share';
import {
  CrossTillReturnNotAllowedError,
  CrossTillReturnRequiresCloudError,
} from '@kavru/checkout-engine/shared-tills/cross-till-returns';
import * as staff from '@kavru/checkout-engine/shared-tills/staff-limits';
import { OpenCafeOrdersError } from '@kavru/checkout-engine/shifts/shifts';
import * as stock from '@kavru/checkout-engine/stock/errors';
import { StorageFullError } from '@kavru/checkout-engine/store/transaction';
import { ProductImageError } from '@kavru/domain/product-image';
import { PromotionOutletsInvalidError } from '@kavru/domain/promotion-rules';

/**
 * One such object serves every error of its class. It therefore holds names of properties and no
 * values, and a change to it at run time would show in later answers too.
 */
export interface ErrorAnswer {
  /**
   * The HTTP status. The table uses 4xx statuses, and 507 for `StorageFullError` alone.
   */
  status: number;
  /** Null when the error brings its own. */
  code: string | null;
  /** What the browser reads of the error beside its message. */
  fields: readonly string[];
}

/**
 * With `never[]` as its parameters this accepts a class whatever its constructor takes, which is
 * enough because the helpers here use a class only as a key and for its name and do not construct
 * it. `Kind` carries the type of the instances, from which `row` knows their properties.
 */
type ErrorClass<Kind extends Error = Error> = new (...args: never[]) => Kind;
/**
 * Key first, then value: the order that the Map constructor expects, so that rows can be handed to
 * it directly or spread from a list.
 */
type Row = [type: ErrorClass, answer: ErrorAnswer];

/** "ReturnAllowanceExceededError" gives "return_allowance_exceeded". */
export function snake(name: string): string {
  // The suffix goes first, and only from the end: "MfaRequiredError" becomes "MfaRequired", then
  // "Mfa_Required", then "mfa_required". An underscore comes only where a capital follows a small
  // letter or a digit, so capitals in a row stay together: "PINFormatError" would give
  // "pinformat". The result is part of what callers receive, so renaming a class that is listed
  // through `rows` changes its code, while a code written out in `row` stays.
  return name
    .replace(/Error$/, '')
    .replace(/([a-z0-9])([A-Z])/g, '$1_$2')
    .toLowerCase();
}

/**
 * `Kind` is inferred from `type`, so a name in `fields` that is no property of that error does not
 * compile, and renaming the property in the engine shows up here. Use this one where the code must
 * differ from the class's name: `OpenCafeOrdersError` would give "open_cafe_orders", but its row
 * says "cafe_open_orders".
 */
function row<Kind extends Error>(
  status: number,
  code: string | null,
  type: ErrorClass<Kind>,
  ...fields: (keyof Kind & string)[]
): Row {
  // Without names `fields` is an empty array, not undefined. `ProductSoldOutError` gives status
  // 409, code "product_sold_out" and fields ["productId"].
  return [type, { status, code, fields }];
}

/** Refusals that need no more than a code made from their name. */
function rows(status: number, ...types: ErrorClass[]): Row[] {
  // The arrow function matters: `map` also passes an index and the whole array, which must not
  // reach `row`, where further arguments count as field names. Each class gets an answer object of
  // its own. `rows(507, StorageFullError)` gives one row with the code "storage_full" and no
  // fields. The name is read at run time, so a build that shortens class names would change these
  // codes.
  return types.map((type) => row(status, snake(type.name), type));
}

/**
 * The answer to every refusal of the engine, found by the error's class. A class without a row is answered like the
 * one that it derives from, so rows stand in any order. An area that brings new refusals adds them here.
 */
export const ERROR_ANSWERS: ReadonlyMap<unknown, ErrorAnswer> = new Map<unknown, ErrorAnswer>([
  // Input that the engine cannot read, and a body that is no JSON.
  row(422, 'invalid_value', RangeError),
  row(422, 'invalid_value', SyntaxError),

  // Refusals of which the browser shows more than a text.
  row(422, null, ProductImageError),
  row(401, 'invalid_mfa_code', engine.InvalidMfaCodeError, 'attemptsRemaining'),
  row(401, 'wrong_pin', engine.WrongPinError, 'attemptsRemaining'),
  row(423, 'account_locked', engine.AccountLockedError, 'lockedUntil'),
  row(409, 'approval_invalid', engine.ApprovalInvalidError, 'why'),
  row(422, 'credit_allowance_insufficient', CreditAllowanceInsufficientError, 'remaining', 'needed'),
  row(
    422,
    'loyalty_points_insufficient',
    loyalty.LoyaltyPointsInsufficientError,
    'spendable',
    'needed',
    'shared',
  ),
  row(422, 'loyalty_redeem_below_minimum', loyalty.LoyaltyRedeemBelowMinimumError, 'minimum', 'points'),
  row(422, 'loyalty_redeem_cap_exceeded', loyalty.LoyaltyRedeemCapExceededError, 'cap'),
  row(422, 'imei_check_digit', serials.ImeiCheckDigitError, 'serials'),
  row(422, 'tip_invalid', TipInvalidError, 'reason'),
  row(409, 'tip_reversal_refused', TipReversalRefusedError, 'saleId', 'reason'),
  row(422, 'tax_mode_rate_invalid', TaxModeRateInvalidError, 'reason'),

  // Café and restaurant
  row(409, 'product_sold_out', ProductSoldOutError, 'productId'),
  row(422, 'kitchen_note_too_long', KitchenNoteTooLongError, 'lineIndex'),
  row(409, 'cafe_order_not_open', CafeOrderNotOpenError, 'orderId', 'status'),
  row(409, 'cafe_order_price_changed', CafeOrderPriceChangedError, 'orderId', 'reason', 'lineIndex'),
  row(409, 'cafe_open_orders', OpenCafeOrdersError, 'count', 'numbers'),
  row(409, 'use_cafe_refund', CafeSaleUseCafeRefundError, 'saleId', 'orderId'),
  row(409, 'restaurant_join_open_checks', RestaurantJoinOpenChecksError, 'openChecks'),
  row(403, 'restaurant_check_not_yours', CheckNotYoursError, 'orderId', 'serverStaffId'),
  row(409, 'ingredient_lot_tracked', IngredientLotTrackedError, 'productId'),
  row(409, 'ingredient_count_required', IngredientCountRequiredError, 'productId'),

  ...rows(400, NotifyConsentRequiredError),
  ...rows(401, engine.SessionInvalidError, engine.MfaRequiredError, engine.StepUpRequiredError),
  ...rows(
    403,
    engine.MfaEnrollmentRequiredError,
    engine.PermissionDeniedError,
    engine.ShiftCloseNotAllowedError,
    engine.ApprovalRequiredError,
    engine.TenantIsolationError,
    engine.DeviceScopeMismatchError,
    engine.DeviceRevokedError,
    engine.StaffInactiveError,
    staff.StaffRoleBeyondYoursError,
    staff.StaffOutletNotAllowedError,
    staff.StaffOutletBeyondYoursError,
  ),
  ...rows(
    404,
    engine.UnknownStaffError,
    engine.ProductNotFoundError,
    engine.SaleNotFoundError,
    engine.UnknownCustomerError,
    engine.UnknownSupplierError,
    engine.UnknownImportBatchError,
    engine.DraftNotFoundError,
    UnknownCustomerGroupError,
    stock.LotNotFoundError,
    FamilyNotFoundError,
    CafeOrderNotFoundError,
    MoneyAccountNotFoundError,
  ),
  ...rows(
    409,
    engine.ShiftAlreadyOpenError,
    engine.NoOpenShiftError,
    engine.ImportBatchAlreadyPostedError,
    engine.MfaMandatoryError,
    engine.NoMfaEnrolledError,
    engine.PromotionCentralReadOnlyError,
    engine.CurrencyImmutableError,
    engine.BarcodeInUseError,
    engine.ExchangeIdConflictError,
    engine.DraftClosedError,
    stock.LotRecalledError,
    stock.LotExpiredError,
    stock.LotExpiryMismatchError,
    serials.SerialNotInStockError,
    serials.SerialAlreadyKnownError,
    VariantConflictError,
    customers.CustomerAnonymizedError,
    staff.LastActiveOwnerError,
    staff.SelfStaffChangeError,
    staff.StaffSecretsElsewhereError,
    CrossTillReturnRequiresCloudError,
    CrossTillReturnNotAllowedError,
    TipsDisabledError,
    CafePackDisabledError,
  ),
  ...rows(
    422,
    engine.InvalidPinFormatError,
    engine.UnknownTaxCategoryError,
    engine.TenderMismatchError,
    engine.OverrideReasonRequiredError,
    engine.DiscountReasonRequiredError,
    engine.BasketDiscountReasonRequiredError,
    engine.CartonConversionError,
    engine.ReturnLineNotFoundError,
    engine.ReturnAllowanceExceededError,
    engine.ReturnReasonInvalidError,
    engine.CustomerInactiveError,
    engine.CustomerRequiredForCreditError,
    engine.NoCreditCeilingError,
    engine.CreditCeilingExceededError,
    engine.AdjustmentReasonRequiredError,
    engine.ProductInactiveError,
    engine.ProductNotListedError,
    engine.InvalidTimeZoneError,
    engine.VariableMeasureLabelError,
    staff.UnknownTillRoleError,
    staff.CustomRoleNeedsCashierError,
    loyalty.LoyaltyRedeemDisabledError,
    loyalty.LoyaltyCustomerRequiredError,
    CustomerGroupPricingError,
    PromotionOutletsInvalidError,
    BarcodeCheckDigitError,
    BarcodeProfileError,
    stock.LotRequiredError,
    serials.SerialRequiredError,
    serials.SerialInvalidError,
    serials.SerialDuplicateError,
    serials.SerialNotOnSaleError,
    serials.SerialTrackingError,
    serials.ImeiOverrideReasonRequiredError,
    customers.ContactConsentRequiredError,
    customers.AnonymizationReasonRequiredError,
    PrivacyPolicyInvalidError,
    CafeLineIdDuplicateError,
  ),
  ...rows(507, StorageFullError),
]);
