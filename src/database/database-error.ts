import { S } from '../l10n/localization-service';
import { errorCode } from '../platform';
import { rememberDamage } from './damaged-files';

export type DatabaseTrouble = 'damaged' | 'disk_full' | 'unreadable' | 'busy' | 'missing' | 'bad_merchant';

/** A trouble with the file itself, told so that whoever stands at the till knows what to do. The file stays as it is. */
export class DatabaseError extends Error {
  override readonly name = 'DatabaseError';
  readonly code: string;

  constructor(
    readonly trouble: DatabaseTrouble,
    readonly file: string,
    cause?: unknown,
  ) {
    super(S(`database.${trouble}`, { file }), { cause });
    this.code = errorCode(cause);
  }
}

const troubles: readonly [codes: RegExp, trouble: DatabaseTrouble][] = [
  [/^SQLITE_(CORRUPT|NOTADB)/, 'damaged'],
  [/^(SQLITE_FULL|ENOSPC)/, 'disk_full'],
  [/^SQLITE_(BUSY|LOCKED)/, 'busy'],
  [/^(SQLITE_(CANTOPEN|PERM|READONLY|AUTH|IOERR)|EACCES|EPERM|EROFS|EIO|EISDIR)/, 'unreadable'],
];

export const troubleOf = (code: string): DatabaseTrouble | undefined => troubles.find(([codes]) => codes.test(code))?.[1];

/** The error as a trouble with the file where it is one; a refused statement stays what it is. */
export function withTrouble(error: unknown, file: string): unknown {
  const trouble = troubleOf(errorCode(error));
  if (trouble === 'damaged') rememberDamage(file);
  return trouble ? new DatabaseError(trouble, file, error) : error;
}

export class DatabaseClosedError extends Error {
  override readonly name = 'DatabaseClosedError';
  readonly code = 'DATABASE_CLOSED';
  constructor(file: string) {
    super(`the database ${file} has been closed`);
  }
}
