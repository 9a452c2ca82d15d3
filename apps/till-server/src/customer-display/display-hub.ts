import type { CheckoutEngine } from '@kavru/checkout-engine/checkout-engine';

/** What the selling screen published last. The till passes it on to the customers' tablets as it came. */
interface Publication {
  /** Counts the publications since the till started. */
  rev: number;
  state: unknown;
  context: unknown;
}

export interface CustomerDisplayHub {
  /** Gives the new revision. */
  publish(state: unknown, context: unknown, sessionId: string): number;
  /** Takes the ticket off the tablets: a selling screen whose session is over can no longer do that itself. */
  endSession(sessionId: string): void;
  snapshot(): Publication & { enabled: boolean };
  /** Only of a product that is on the display now: a tablet cannot leaf through the catalogue. */
  image(productId: string): { contentType: string; base64: string } | null;
}

const PRODUCT_IMAGE = /^\/api\/products\/([A-Za-z0-9-]{1,64})\/image(?:$|\?)/;

export function createCustomerDisplayHub(engine: CheckoutEngine, tenantId: string): CustomerDisplayHub {
  let last: Publication = { rev: 0, state: null, context: null };
  let shown = new Set<string>();
  let publishedBy: string | null = null;

  function publish(state: unknown, context: unknown, sessionId: string | null): number {
    shown = picturedProducts([state, context]);
    last = { rev: last.rev + 1, state, context };
    publishedBy = sessionId;
    return last.rev;
  }

  return {
    publish,
    endSession(sessionId) {
      if (sessionId === publishedBy) publish({ phase: 'idle' }, last.context, null);
    },
    snapshot: () => ({ enabled: engine.getCustomerDisplayLan(tenantId).enabled, ...last }),
    image(productId) {
      const image = shown.has(productId) ? engine.getProductImage(tenantId, productId) : null;
      return image && { contentType: image.contentType, base64: Buffer.from(image.bytes).toString('base64') };
    },
  };
}

/** Walks a list that grows as it goes, so that no depth of nesting overflows the stack. */
function picturedProducts(values: unknown[]): Set<string> {
  const productIds = new Set<string>();
  for (const value of values) {
    if (typeof value !== 'object' || value === null) continue;
    for (const [name, inner] of Object.entries(value)) {
      const productId = name === 'image' && typeof inner === 'string' && PRODUCT_IMAGE.exec(inner)?.[1];
      if (productId) productIds.add(productId);
      else values.push(inner);
    }
  }
  return productIds;
}
