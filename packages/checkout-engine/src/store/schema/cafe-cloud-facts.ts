import { table } from './table.ts';

/**
 * The owner's dashboard shows what every till knows of its kitchen tickets, and what café sales and returns
 * cost. These triggers mark what changed, in the very transaction that changes it; later each mark is sent as
 * the state that its subject has by then. Tickets of another till's order are that till's to report.
 *
 * The triggers say ON CONFLICT DO NOTHING and not INSERT OR IGNORE, which loses its effect when the statement
 * that sets off the trigger is an upsert: a mark still waiting would then refuse a sale. Databases upgraded by
 * earlier software keep triggers of that other kind, so kitchen_ticket, cafe_order, sale_line_recipe,
 * sale_line_ingredient and return_line are written with plain INSERT and UPDATE only.
 */
const MARKING_TRIGGERS = [
  `trg_cafe_facts_ticket_insert AFTER INSERT ON kitchen_ticket
    WHEN NOT EXISTS (SELECT 1 FROM cafe_order WHERE order_id = NEW.order_id AND replica_of IS NOT NULL)
    BEGIN
      INSERT INTO cafe_cloud_dirty (tenant_id, kind, id) VALUES (NEW.tenant_id, 'ticket', NEW.ticket_id)
        ON CONFLICT DO NOTHING;
    END`,
  `trg_cafe_facts_ticket_update AFTER UPDATE OF created_at, delivery, superseded_by_revision, acknowledged_at,
    ack_source, ready_at, recall_count, fallback_at, fallback_reason, route ON kitchen_ticket
    WHEN NOT EXISTS (SELECT 1 FROM cafe_order WHERE order_id = NEW.order_id AND replica_of IS NOT NULL)
    BEGIN
      INSERT INTO cafe_cloud_dirty (tenant_id, kind, id) VALUES (NEW.tenant_id, 'ticket', NEW.ticket_id)
        ON CONFLICT DO NOTHING;
    END`,
  `trg_cafe_facts_order_held AFTER UPDATE OF replica_of ON cafe_order
    WHEN OLD.replica_of IS NOT NULL AND NEW.replica_of IS NULL
    BEGIN
      INSERT INTO cafe_cloud_dirty (tenant_id, kind, id)
        SELECT tenant_id, 'ticket', ticket_id FROM kitchen_ticket WHERE order_id = NEW.order_id
        ON CONFLICT DO NOTHING;
    END`,
  `trg_cafe_facts_recipe_insert AFTER INSERT ON sale_line_recipe
    BEGIN
      INSERT INTO cafe_cloud_dirty (tenant_id, kind, id) VALUES (NEW.tenant_id, 'sale', NEW.sale_id)
        ON CONFLICT DO NOTHING;
    END`,
  `trg_cafe_facts_recipe_update AFTER UPDATE ON sale_line_recipe
    BEGIN
      INSERT INTO cafe_cloud_dirty (tenant_id, kind, id) VALUES (NEW.tenant_id, 'sale', NEW.sale_id)
        ON CONFLICT DO NOTHING;
    END`,
  `trg_cafe_facts_ingredient_insert AFTER INSERT ON sale_line_ingredient
    BEGIN
      INSERT INTO cafe_cloud_dirty (tenant_id, kind, id)
        SELECT tenant_id, 'sale', sale_id FROM sale_line_recipe WHERE line_id = NEW.line_id
        ON CONFLICT DO NOTHING;
    END`,
  `trg_cafe_facts_ingredient_update AFTER UPDATE ON sale_line_ingredient
    BEGIN
      INSERT INTO cafe_cloud_dirty (tenant_id, kind, id)
        SELECT tenant_id, 'sale', sale_id FROM sale_line_recipe WHERE line_id = NEW.line_id
        ON CONFLICT DO NOTHING;
    END`,
  `trg_cafe_facts_ingredient_delete AFTER DELETE ON sale_line_ingredient
    BEGIN
      INSERT INTO cafe_cloud_dirty (tenant_id, kind, id)
        SELECT tenant_id, 'sale', sale_id FROM sale_line_recipe WHERE line_id = OLD.line_id
        ON CONFLICT DO NOTHING;
    END`,
  `trg_cafe_facts_return_line AFTER INSERT ON return_line
    WHEN EXISTS (SELECT 1 FROM sale_line_recipe WHERE line_id = NEW.original_line_id)
    BEGIN
      INSERT INTO cafe_cloud_dirty (tenant_id, kind, id)
        SELECT tenant_id, 'return', return_id FROM return WHERE return_id = NEW.return_id
        ON CONFLICT DO NOTHING;
    END`,
];

/** What a till already holds when it learns to report: as much as the dashboard looks back. */
const MARK_THE_LAST_92_DAYS = `
  INSERT INTO cafe_cloud_dirty (tenant_id, kind, id)
    SELECT ticket.tenant_id, 'ticket', ticket.ticket_id
    FROM kitchen_ticket AS ticket JOIN cafe_order ON cafe_order.order_id = ticket.order_id
    WHERE cafe_order.replica_of IS NULL AND cafe_order.business_date >= date('now', '-92 days')
    ON CONFLICT DO NOTHING;
  INSERT INTO cafe_cloud_dirty (tenant_id, kind, id)
    SELECT tenant_id, 'sale', sale_id FROM sale_line_recipe WHERE business_date >= date('now', '-92 days')
    ON CONFLICT DO NOTHING;
  INSERT INTO cafe_cloud_dirty (tenant_id, kind, id)
    SELECT return.tenant_id, 'return', return.return_id
    FROM return
      JOIN return_line ON return_line.return_id = return.return_id
      JOIN sale_line_recipe ON sale_line_recipe.line_id = return_line.original_line_id
    WHERE return.business_date >= date('now', '-92 days')
    ON CONFLICT DO NOTHING;
  INSERT INTO cafe_cloud_state (id, facts_since) VALUES (1, date('now', '-92 days')) ON CONFLICT DO NOTHING;
`;

export const tables = [
  // The marks: each names a ticket, sale or return whose current state the cloud still has to receive.
  table(
    'cafe_cloud_dirty',
    {
      54: [
        'tenant_id TEXT NOT NULL',
        "kind TEXT NOT NULL CHECK (kind IN ('ticket', 'sale', 'return'))",
        'id TEXT NOT NULL',
        'PRIMARY KEY (kind, id)',
      ],
    },
    { triggers: { 54: MARKING_TRIGGERS }, dataSteps: { 54: MARK_THE_LAST_92_DAYS } },
  ),

  // The date from which the marks are complete, in a single row.
  table('cafe_cloud_state', {
    54: ['id INTEGER PRIMARY KEY CHECK (id = 1)', 'facts_since TEXT NOT NULL'],
  }),
];
