/*
 * Reads the groups of options in which a product can be ordered and gathers them from flat rows. A
 * single query settles which groups apply, drops inactive and deleted ones and puts the rest in
 * order; the loop after it only collects neighbouring rows into groups.
 */
import { currentId, database } from '../../database/database-helper';
import { integer, real, text } from '../../models/read-json';

export interface FlavorOption {
  id: number;
  name: string;
  /** Yuan on top of the product's price; a specification can lower it. */
  extra: number;
}

/**
 * The id is unique only within its kind, since the two kinds come from different tables.
 */
export interface FlavorGroup {
  kind: 'spec' | 'practice';
  id: number;
  name: string;
  options: readonly FlavorOption[];
}

/** How a product can be had: its sizes and the like first, then how it is prepared. One that has no groups of its own has all of them. */
export async function flavorGroupsOf(givenId: number): Promise<readonly FlavorGroup[]> {
  const productId = currentId('products', givenId);
  // A single own link, or one for all products, switches off the fallback for both kinds. Link
  // types other than practice count as spec. In the order, kind DESC puts spec before practice,
  // and the inner joins leave out groups without an active option.
  const rows = await database().query(
    `WITH own AS (
       SELECT DISTINCT CASE attr_type WHEN 'practice' THEN 'practice' ELSE 'spec' END AS kind, group_id FROM dish_attr_links
       WHERE COALESCE(is_deleted, 0) = 0 AND group_id IS NOT NULL AND (link_scope = 'all' OR (link_scope = 'dish' AND (dish_id = ? OR link_target_id = ?)))
     ), links AS (
       SELECT * FROM own
       UNION SELECT 'spec', id FROM spec_groups WHERE NOT EXISTS (SELECT 1 FROM own)
       UNION SELECT 'practice', id FROM practice_groups WHERE NOT EXISTS (SELECT 1 FROM own)
     )
     SELECT 'spec' AS kind, g.id AS group_id, g.group_name, g.sort_order AS place, i.sort_order AS sort_order, i.id AS id, COALESCE(NULLIF(i.spec_name, ''), i.item_name) AS name, i.price_adjust AS extra
       FROM links JOIN spec_groups g ON links.kind = 'spec' AND g.id = links.group_id JOIN spec_group_items i ON i.group_id = g.id
       WHERE g.status = 1 AND COALESCE(g.is_deleted, 0) = 0 AND i.status = 1 AND COALESCE(i.is_deleted, 0) = 0
     UNION ALL
     SELECT 'practice', g.id, g.group_name, g.sort_order, i.sort_order, i.id, COALESCE(NULLIF(i.practice_name, ''), i.item_name), i.extra_price
       FROM links JOIN practice_groups g ON links.kind = 'practice' AND g.id = links.group_id JOIN practice_group_items i ON i.group_id = g.id
       WHERE g.status = 1 AND COALESCE(g.is_deleted, 0) = 0 AND i.status = 1 AND COALESCE(i.is_deleted, 0) = 0
     ORDER BY kind DESC, place, group_id, sort_order, id`,
    [productId, productId],
  );
  // A Map keeps the order of insertion, so the groups come out as the query sorted them.
  const groups = new Map<string, FlavorGroup & { options: FlavorOption[] }>();
  for (const row of rows) {
    const kind = row.kind as FlavorGroup['kind'];
    // Specification group 1 and practice group 1 can both exist; without the kind their options
    // would end up in one group.
    const key = `${kind} ${String(row.group_id)}`;
    const group = groups.get(key) ?? { kind, id: Number(row.group_id), name: text(row.group_name) || (kind === 'spec' ? '规格' : '做法'), options: [] };
    groups.set(key, group);
    // A missing surcharge counts as none, and a negative one is kept as it is.
    group.options.push({ id: integer(row.id)!, name: text(row.name) ?? '', extra: real(row.extra) ?? 0 });
  }
  return [...groups.values()];
}
