import type { Executor } from '../../database/executor';
import type { NamedRight } from '../../models/pos-rights';
import type { JsonObject } from '../../utils/json';
import type { ServerAnswer } from './server-client';

/** Something that the server must do once, though it may not heed our numbers. */
export interface ServerChange {
  /** Also the "Idempotency-Key"; a new one whenever the content is. */
  no: string;
  kind: string;
  /** What is sent, and what only this till needs. */
  data: JsonObject;
}

/** What keeps a change from being sent, as the server shows it: it is done already, or it cannot be done any more. */
export type Obstacle = { isDone: true } | { refusal: string; /** Others have changed the thing itself: it would be refused each time. */ isOutdated?: true };

/** How a kind of change is sent, and how anybody finds out whether it has happened. */
export interface ChangeRule {
  /** What it changes: as long as nobody knows how another change of the same thing ended, none is sent. */
  target(change: ServerChange): string;
  /** Whether an earlier change of that thing asked for the same, so that its outcome is this one's too; always when absent. */
  isSame?(earlier: ServerChange, change: ServerChange): boolean;
  /** What the server shows of it; throws where it does not answer. */
  look(change: ServerChange): Promise<JsonObject>;
  /** By what was seen before it is sent. */
  obstacle?(before: JsonObject, change: ServerChange): Obstacle | null | Promise<Obstacle | null>;
  send(change: ServerChange): Promise<ServerAnswer>;
  /** Null where that cannot be told from what the server shows. */
  hasHappened(before: JsonObject, now: JsonObject, change: ServerChange): boolean | null;
  /** What came of it, where no answer told and the server shows more than that. */
  found?(before: JsonObject, now: JsonObject, change: ServerChange): JsonObject;
  /** What follows here, in the transaction that ends the change: `now` is the server's answer, or what it shows. */
  book?(txn: Executor, change: ServerChange, now: JsonObject): Promise<void>;
  /** What the cashier still has to do by hand where it is found out later that it has happened: `found` is what came of it. */
  toDo?(found: JsonObject): string;
  /** What somebody must be allowed who says how it ended. */
  right?(change: ServerChange): NamedRight;
  /** Names it to the cashier: "入库单 城北粮油批发部". */
  name(change: ServerChange): string;
  /** Whether a customer waits for it: where nothing could be sent, the cashier reads first that it is to be done again. */
  isAwaited?: true;
  /** Milliseconds after which a request that nobody answered is no longer on its way; 20 s when absent. */
  lostAfter?: number;
}

/** A row for each kind; subsystems add theirs. */
export const changeRules: Record<string, ChangeRule> = {};
