import { DatabaseError } from '../../../database/database-error';
import { database, lastMerchantKey } from '../../../database/database-helper';
import { platform } from '../../../platform';
import { debugLog } from '../../../utils/debug-logger';
import { shared } from '../../../utils/registry';
import { AccountRefused, LoginRefused, type Session } from '../session';
import { StorageService } from '../storage-service';

/** Who wants to be let in. */
export interface Applicant {
  /** As the till stores it. */
  account: string;
  password: string;
  /** Opens the file that may know them. */
  openFile: () => Promise<void>;
}

/** The two ways in, for an owner or for an employee. */
export interface LoginRoads<Answer> extends Applicant {
  /** Asks the server whether it lets them in, and touches nothing here. */
  ask: () => Promise<Answer>;
  /** Takes what it answered into the merchant's own file. */
  enter: (answer: Answer) => Promise<Session>;
  /** The merchant whom an answer lets them work for. */
  merchantOf: (answer: Answer) => string;
  /** Decides by what the last login with the server left. */
  offline: () => Promise<Session>;
}

export interface Opened {
  session: Session;
  /** Set where the till has decided by itself: what the server says after all. */
  late?: Promise<LateWord>;
}

/** Takes in what the server has accepted, if it did; null where it has said nothing of this account. */
export type LateWord = (() => Promise<Session>) | 'refused' | null;

/** A server that is silent for so long is not waited for, where the till can decide by itself. */
const patience = 6000;

/**
 * What the server refuses stays refused; where it gives no proper answer, the till's own data decides. A login
 * that fails leaves the till with the merchant it was with.
 */
export async function openSession<Answer>(roads: LoginRoads<Answer>): Promise<Opened> {
  const goBack = wayBack();
  try {
    return await takeRoad(roads);
  } catch (error) {
    if (error instanceof AccountRefused) await tolerant('无法取消离线登录', () => forget(roads));
    await tolerant('无法回到登录前的商户', goBack);
    throw error;
  }
}

/** Has the till, too, let them in no longer. */
async function forget({ account, password, openFile }: Applicant): Promise<void> {
  await openFile();
  await shared(StorageService).forgetCredentials(account, password);
}

async function takeRoad<Answer>(roads: LoginRoads<Answer>): Promise<Opened> {
  const { ask, enter, offline } = roads;
  const asked = ask();
  const session = await Promise.race([asked.then(() => null, () => null), silence()]).then((silent) => silent && offline().catch(() => null));
  if (session) return { session, late: lateWord(asked, roads, session) };
  try {
    return { session: await enter(await asked) };
  } catch (error) {
    // A login without the server would meet the same data file.
    if (error instanceof LoginRefused || error instanceof DatabaseError) throw error;
    debugLog(`⚠️ 在线登录未成功，改用离线登录: ${String(error)}`);
    const session = await offline().catch((refusal: Error) => {
      refusal.cause ??= error;
      throw refusal;
    });
    return { session };
  }
}

/** An account that belongs to another merchant by now waits for the next login: this one's file is open. */
async function lateWord<Answer>(asked: Promise<Answer>, { enter, merchantOf }: LoginRoads<Answer>, { merchantId }: Session): Promise<LateWord> {
  try {
    const answer = await asked;
    return merchantOf(answer) === merchantId ? () => enter(answer) : null;
  } catch (error) {
    return error instanceof AccountRefused ? 'refused' : null;
  }
}

const silence = (): Promise<true> => new Promise((resolve) => setTimeout(() => resolve(true), patience));

function wayBack(): () => Promise<void> {
  const { currentMerchantIdStr: merchantId } = database();
  const lastMerchantId = platform.preferences.getString(lastMerchantKey);
  return async () => {
    if (database().currentMerchantIdStr === merchantId) return;
    if (merchantId) return database().switchToMerchant(merchantId);
    database().setMerchantId(null);
    await database().close();
    await (lastMerchantId ? platform.preferences.setString(lastMerchantKey, lastMerchantId) : platform.preferences.remove(lastMerchantKey));
  };
}

async function tolerant(failure: string, work: () => Promise<void>): Promise<void> {
  await work().catch((trouble: unknown) => {
    // A merchant who never worked here has left nothing.
    if (!(trouble instanceof LoginRefused)) debugLog(`❌ ${failure}: ${String(trouble)}`);
  });
}
