/**
 * The definition of a column as ALTER TABLE ADD COLUMN takes it: SQLite refuses keys, unique columns, computed
 * defaults, and NOT NULL without a default there. Empty when nothing but constraints was left.
 */
export function sanitizeColumnDefForAlter(definition: string): string {
  if (!definition.trim()) return '';
  let text = stripBalancedClause(definition);
  for (const refused of refusedClauses) text = text.replace(refused, '');
  text = stripParenthesizedDefault(text).replace(/\s*DEFAULT\s+CURRENT_(TIMESTAMP|TIME|DATE)/gi, '');
  if (!/\bDEFAULT\b/i.test(text)) text = text.replace(/\s*NOT\s+NULL/gi, '');
  return text.replace(/\s+/g, ' ').trim().replace(/^[,;]+|[,;]+$/g, '').trim();
}

const refusedClauses = [
  /\s*COLLATE\s+\w+/gi,
  /\s*PRIMARY\s+KEY(\s+AUTOINCREMENT)?/gi,
  /\s*AUTOINCREMENT/gi,
  /\s*\bUNIQUE\b/gi,
  /\s*REFERENCES\s+\w+\s*(\([^)]*\))?(\s+ON\s+(DELETE|UPDATE)\s+(CASCADE|SET\s+NULL|SET\s+DEFAULT|RESTRICT|NO\s+ACTION))*/gi,
  /\s*FOREIGN\s+KEY\b.*/gi,
];

/** The bare type of a column, for when SQLite refuses even the cleaned definition. */
export function fallbackColumnDef(definition: string): string {
  if (!definition.trim()) return '';
  const type = /^\s*([A-Za-z]+)/.exec(definition)?.[1]?.toUpperCase() ?? '';
  return plainTypes.has(type) ? type : 'TEXT';
}

const plainTypes = new Set(['TEXT', 'INTEGER', 'INT', 'REAL', 'NUMERIC', 'BLOB', 'BOOLEAN', 'DATETIME', 'DATE', 'TIME']);

/** Takes out each CHECK with its condition. */
const stripBalancedClause = (text: string): string => withoutClause(text, /\bCHECK\s*\(/gi);

/** Takes out each default that is an expression in parentheses. */
const stripParenthesizedDefault = (text: string): string => withoutClause(text, /\bDEFAULT\s*\(/gi);

function withoutClause(text: string, opening: RegExp): string {
  let kept = '';
  let from = 0;
  for (let match = opening.exec(text); match; match = opening.exec(text)) {
    kept += text.slice(from, match.index);
    from = readList(text, opening.lastIndex - 1).end + 1;
    opening.lastIndex = from;
  }
  return kept + text.slice(from);
}

/**
 * The list whose parenthesis opens at `start`, split at its own commas, and where it closes: the end of the
 * text when it never does. Commas and parentheses in quotes do not count. Every start reads the whole schema with it, so
 * it goes from sign to sign.
 */
export function readList(text: string, start: number): { clauses: string[]; end: number } {
  const clauses: string[] = [];
  const signs = /[(),'"]/g;
  signs.lastIndex = start;
  let from = start + 1;
  let depth = 0;
  for (let sign = signs.exec(text); sign; sign = signs.exec(text)) {
    const { index, 0: character } = sign;
    if (character === "'" || character === '"') {
      const closing = text.indexOf(character, index + 1);
      if (closing < 0) break;
      signs.lastIndex = closing + 1;
      continue;
    }
    if (character === '(') depth++;
    else if (character === ')') depth--;
    const closed = depth === 0;
    if (closed || (depth === 1 && character === ',')) {
      clauses.push(text.slice(from, index).trim());
      from = index + 1;
    }
    if (closed) return { clauses, end: index };
  }
  return { clauses, end: text.length };
}
