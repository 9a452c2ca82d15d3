/*
 * Holds types alone, so it works when types are checked and does nothing at run time. Each entry
 * of `Answers` is tested twice: `Fits` first demands that the answer can be assigned to the
 * record, then `Unsent` walks through the record's fields, nested ones too, and gives the names
 * that the answer has not got. Indexing the list with `[number]` joins those names into one union,
 * which `NoneUnsent` accepts only if it is empty.
 */
import type { CheckoutEngine } from '@kavru/checkout-engine/checkout-engine';
import type { creditNoteFor, receiptFor, storeHeader } from '@kavru/till-server/printing/documents';
import type { KitchenSettings } from '@kavru/till-server/printing/kitchen-settings';
import type { PrintAnswer } from '@kavru/till-server/printing/print-requests';
import type { PrinterSettings } from '@kavru/till-server/printing/printer-settings';
import type { PrintJob } from '@kavru/till-server/printing/queue/print-job';
import type { LocaleWithPack } from '@kavru/till-server/routes/locale-view';
import type { loyaltyView } from '@kavru/till-server/routes/loyalty';
import type { saleDetail } from '@kavru/till-server/routes/sales';
import type { deviceSummary } from '@kavru/till-server/routes/session';
import type { SessionSummary } from '@kavru/till-server/routes/session-summary';
import type { syncView } from '@kavru/till-server/routes/sync';
import type * as catalogue from '@kavru/till-web/api/records/catalogue';
import type * as customers from '@kavru/till-web/api/records/customers';
import type * as device from '@kavru/till-web/api/records/device';
import type * as documents from '@kavru/till-web/api/records/documents';
import type * as promotions from '@kavru/till-web/api/records/promotions';
import type * as reports from '@kavru/till-web/api/records/reports';
import type * as returns from '@kavru/till-web/api/records/returns';
import type * as sales from '@kavru/till-web/api/records/sales';
import type * as session from '@kavru/till-web/api/records/session';
import type * as shift from '@kavru/till-web/api/records/shift';
import type * as stock from '@kavru/till-web/api/records/stock';

/**
 * The browser describes in records of its own what the till answers (`till-web/src/api/records`), since it cannot
 * import the engine. Here the type checker lays each record beside the answer: a field that is renamed, dropped or
 * changed on one side only is an error in this file.
 */
export type Answers = NoneUnsent<
  [
    Fits<catalogue.Product, One<Gives<'listProducts'>>>,
    Fits<catalogue.StockChange, NonNullable<Gives<'stockSince'>>>,
    Fits<catalogue.ProductFamily, One<Gives<'listFamilies'>>>,
    Fits<catalogue.Category, One<Gives<'listCategories'>>>,
    Fits<catalogue.TaxCategory, One<Gives<'listTaxCategories'>>>,
    Fits<Exclude<catalogue.ScanResult, { kind: 'serial' }>, NonNullable<Gives<'resolveScan'>>>,
    Fits<catalogue.BarcodeProfile, One<Gives<'listBarcodeProfiles'>>>,
    Fits<catalogue.ImportPreview, Gives<'previewProductImport'>>,
    Fits<stock.StockAlerts['belowThreshold'], Gives<'listProductsBelowReorderThreshold'>>,
    Fits<stock.StockAlerts['negative'], Gives<'listNegativeStockProducts'>>,
    Fits<stock.StockMovement, One<Gives<'listStockMovements'>>>,
    Fits<stock.SerialUnit, One<Gives<'listSerials'>>>,
    Fits<stock.SerialVerdict, Gives<'checkSerialForSale'>>,
    Fits<stock.PostedMovement, Gives<'receiveStock'>>,
    Fits<customers.CustomerWithBalance, One<Gives<'listCustomers'>>>,
    Fits<customers.Customer, Gives<'createCustomer'>>,
    Fits<customers.CustomerGroup, One<Gives<'listCustomerGroups'>>>,
    Fits<customers.LedgerEntry, One<Gives<'listCustomerLedger'>>>,
    Fits<customers.CustomerStatement, Gives<'customerStatement'>>,
    Fits<customers.PrivacyPolicy, Gives<'getPrivacyPolicy'>>,
    Fits<promotions.LoyaltyProgram, Gives<'getLoyaltyProgram'>>,
    Fits<promotions.CustomerLoyalty, ReturnType<typeof loyaltyView>>,
    Fits<promotions.Promotion, One<Gives<'listPromotions'>>>,
    Fits<promotions.PromotionOutlets, Gives<'promotionOutletChoices'>>,
    Fits<promotions.ScheduledPrice, One<Gives<'listScheduledPrices'>>>,
    Fits<sales.Quote, Gives<'quote'>>,
    Fits<sales.Sale, Gives<'checkout'>>,
    Fits<sales.SaleSummary, One<Gives<'listRecentSales'>> & { staffName: string | null }>,
    Fits<sales.SaleDetail, ReturnType<typeof saleDetail>>,
    Fits<sales.ParkedBasket, One<Gives<'listDrafts'>> & { createdByName: string | null }>,
    Fits<returns.PostedReturn, Gives<'returnSale'>>,
    Fits<returns.ExchangeQuote, Gives<'quoteExchange'>>,
    Fits<Omit<returns.ExchangeAnswer, 'receiptText' | 'receipt' | 'creditNote'>, Gives<'exchange'>>,
    Fits<returns.Approval, Gives<'approveReturnRequest'> & { approverName: string | null }>,
    Fits<returns.TipReversal, Gives<'reverseTip'>>,
    Fits<documents.StoreHeader, ReturnType<typeof storeHeader>>,
    Fits<documents.Receipt, ReturnType<typeof receiptFor>>,
    Fits<documents.CreditNote, ReturnType<typeof creditNoteFor>>,
    Fits<shift.Shift, NonNullable<Gives<'getOpenShift'>>>,
    Fits<shift.ShiftTips, NonNullable<Gives<'shiftTips'>>>,
    Fits<reports.DailyReport, Gives<'dailyReport'>>,
    Fits<reports.MobileMoneyMovement, One<Gives<'mobileMoneyPayments'>>>,
    // Table service brings its own part of the summary.
    Fits<Omit<session.SessionSummary, 'restaurant'>, SessionSummary>,
    Fits<session.LocaleSettings, LocaleWithPack>,
    Fits<session.DeviceSummary, ReturnType<typeof deviceSummary>>,
    Fits<session.StaffMember, One<Gives<'listStaff'>>>,
    Fits<session.TillRole, One<Gives<'listTillRoles'>>>,
    Fits<session.SecondFactorEnrolment, Gives<'enrollMfa'>>,
    Fits<device.PrintAnswer, PrintAnswer>,
    Fits<device.PrintJob, PrintJob>,
    Fits<device.PrinterSettings, PrinterSettings>,
    Fits<device.KitchenSettings, KitchenSettings>,
    Fits<device.SyncView, ReturnType<typeof syncView>>,
    Fits<device.AuditEvent, One<Gives<'listAuditEvents'>> & { staffName: string | null }>,
  ][number]
>;

/**
 * What a method of the engine returns, whatever it asks for: parameters of type `never` match any
 * parameter list, so none has to be written out. A member that is no function gives `never`. That
 * would pass the first test in `Fits`, as `never` can be assigned to anything, but the named
 * fields of the record would then come out as unsent.
 */
type Gives<Method extends keyof CheckoutEngine> = CheckoutEngine[Method] extends (
  ...asked: never[]
) => infer Answer
  ? Answer
  : never;
/**
 * The item of a list, so that a record is laid beside one row of what a method lists. `readonly`
 * lets both kinds of array match. A union is taken part by part: `Row[] | null` gives `Row`, as
 * the `null` turns into `never` and drops out.
 */
type One<List> = List extends readonly (infer Item)[] ? Item : never;

/** What is answered must be of the kinds that the screens expect. The result names what they expect in vain. */
type Fits<Shown, Answer extends Shown> = Unsent<Shown, Answer>;
/**
 * Only `never` fulfils this constraint. One name left over, say `'note'`, makes `Answers` an
 * error.
 */
type NoneUnsent<Name extends never> = Name;

/**
 * The names of the fields that the screens know and the answer lacks. An optional field that lost its counterpart would
 * fit otherwise, and never be there.
 */
type Unsent<Shown, Answer> = unknown extends Shown
  ? never
  : NonNullable<Shown> extends infer Known
    ? Known extends string | number | boolean
      ? never
      : Known extends readonly (infer Item)[]
        ? Unsent<Item, One<NonNullable<Answer>>>
        : {
            /**
             * Each field becomes `never` or a name, and `[keyof Known]` below joins them. `-?`
             * takes off the optional mark, which would otherwise bring `undefined` into the union.
             * An index signature has no fixed names to look for, hence `never`. Take `{ id:
             * string; lines: { sku: string; note?: string }[] }` against an answer whose lines
             * have `sku` alone: `id` and `sku` end at a string and give `never`, while `note` is
             * not found and comes out as `'note'`.
             */
            [Name in keyof Known]-?: string extends Name
              ? never
              : Name extends FieldOf<Answer>
                ? Unsent<Known[Name], Value<Answer, Name>>
                : Name;
          }[keyof Known]
    : never;
/**
 * Taken part by part in a union, so a field counts as sent if one variant has it: `{ kind: 'a'; x:
 * 1 } | { kind: 'b' }` gives `kind` and `x`. A plain `keyof` of the union would give `kind` alone.
 */
type FieldOf<Answer> = Answer extends object ? keyof Answer : never;
/**
 * Collects the field's type from the variants that have it. The others add `never`, which leaves
 * the union as it is.
 */
type Value<Answer, Name> = Answer extends object ? (Name extends keyof Answer ? Answer[Name] : never) : never;
