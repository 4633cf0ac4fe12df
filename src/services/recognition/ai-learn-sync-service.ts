/*
 * Lets the tills of one merchant share learned goods over the local network: a host sends UDP
 * beacons and answers HTTP requests, a client collects the beacons and fetches changes by version
 * number. `start` follows the settings, and each change of role waits its turn, undoes what the
 * former `Visit` opened and begins a new one. A sync first asks the host for its model and
 * version, then downloads the changes to a file, applies them, and only after that remembers the
 * version reached.
 */
import { compareStructural, makeAutoObservable, reaction, runInAction } from 'mobx';
import { S } from '../../l10n/localization-service';
import { integer, text } from '../../models/read-json';
import { errorCode, platform } from '../../platform';
import { folders } from '../../platform/files';
import type { HttpResponse } from '../../platform/http';
import type { LanAnswer, LanRequest } from '../../platform/lan-server';
import type { Datagram } from '../../platform/udp';
import { debugLog } from '../../utils/debug-logger';
import { errorText } from '../../utils/error-text';
import { type JsonObject, objectOf, parseJson } from '../../utils/json';
import { localTimeText } from '../../utils/local-time';
import { shared } from '../../utils/registry';
import { Turns } from '../../utils/turns';
import { AuthService } from '../session/auth-service';
import { saveSettings, setting, type SettingValue } from '../shell/stored-settings';
import { ExchangeSamples } from './exchange-samples';
import { FeatureStore, LearnedElsewhere } from './feature-store';
import { findModel } from './find-model';

export type SharingRole = SettingValue<'ai_sync_role'>;

/** At which a host answers, and at which its clients hear of it. */
export const hostPort = 19_811;
const beaconPort = 19_812;

/** What was fetched lies here until it is read. */
const parcel = `${folders.temporary}/learned-goods.gz`;

/** All in milliseconds. */
const beaconEvery = 5000;
const syncEvery = 180_000;
const firstSyncAfter = 15_000;

/**
 * The address is where the datagram came from; the name is what the beacon says.
 */
interface FoundHost {
  address: string;
  name: string;
}

/**
 * Refusals and faults arrive in this form too; the message also becomes the `status`.
 */
export interface SyncResult {
  isDone: boolean;
  message: string;
}

/** What goes on for one merchant, in one role. */
interface Visit {
  /**
   * Read once, when the visit begins. Empty without a role or a login, and then `answer` refuses
   * every request.
   */
  merchant: string;
  /**
   * Each undoes one thing that was opened. They run together at the next change, and one that
   * fails does not keep the others from running.
   */
  ends: (() => unknown)[];
}

const done = (message: string): SyncResult => ({ isDone: true, message });
const refused = (message: string): SyncResult => ({ isDone: false, message });

/**
 * The model is looked up for each use, so the samples belong to the store of the model in force at
 * that moment.
 */
const samplesNow = async (): Promise<ExchangeSamples> => new ExchangeSamples(new FeatureStore((await findModel()).name));

/** Only what the till's own engine has learned can be shared. */
const wanted = (): { role: SharingRole; isAuto: boolean } => ({ role: setting('ai_recognition_provider') === 'local' ? setting('ai_sync_role') : 'off', isAuto: setting('ai_sync_auto') });

/** The tills of a shop share what they have learned: one of them hands it out, the others fetch it. Nothing is loaded or opened as long as nobody wants it. */
export class AiLearnSyncService {
  /**
   * Follows the settings with a delay: it is set after the ports were tried, even where one could
   * not be opened.
   */
  role: SharingRole = 'off';
  status = '';
  /**
   * Keeps the timers and a call by hand apart, since every download goes to the same `parcel`
   * file.
   */
  isSyncing = false;
  /** In the order in which they were first heard. */
  hosts: readonly FoundHost[] = [];
  /**
   * Compared by identity: a fetch that began under another visit must not store its result.
   */
  private visit: Visit | null = null;
  private stopFollowing: (() => void) | undefined;
  /** Starts and ends follow one another. */
  private readonly turns = new Turns();

  constructor() {
    // With `deep: false` only a new array in `hosts` is noticed, so the list is replaced and never
    // changed in place.
    makeAutoObservable<this, 'visit' | 'stopFollowing' | 'turns'>(this, { visit: false, stopFollowing: false, turns: false }, { deep: false, autoBind: true });
  }

  /** With a login: from then on it follows its settings. */
  start(): void {
    // A second call does nothing until `stop`. `wanted` makes a new object each time, so without
    // the structural comparison equal wishes would close and reopen the ports.
    this.stopFollowing ??= reaction(wanted, (next) => void this.inTurn(() => this.change(next)), { fireImmediately: true, equals: compareStructural });
  }

  /** Before another merchant works here. */
  stop(): Promise<void> {
    // Ended first, so that no change of the settings can queue a new role behind the closing step.
    this.stopFollowing?.();
    this.stopFollowing = undefined;
    this.hosts = [];
    return this.inTurn(() => this.change({ role: 'off', isAuto: false }));
  }

  dispose(): void {
    void this.stop();
  }

  /** Fetches what is new; all that the host knows where `isFull`. */
  async syncNow(isFull = false): Promise<SyncResult> {
    // A change of the settings comes first.
    await this.turns.take(() => Promise.resolve());
    const { visit } = this;
    if (this.role !== 'client' || !visit) return refused(S('learning_exchange.no_client'));
    if (this.isSyncing) return refused(S('learning_exchange.busy'));
    // Nothing is awaited between the check and this line, so two callers cannot both get through.
    runInAction(() => (this.isSyncing = true));
    // Errors become a result here, so the flag below is cleared after a failure as well.
    const result = await this.fetchChanges(visit, isFull).catch(faultOf);
    debugLog(`${result.isDone ? '✅' : '⚠️'} [AI同步] ${result.message}`);
    runInAction(() => {
      this.isSyncing = false;
      this.status = result.message;
    });
    return result;
  }

  private async change({ role, isAuto }: { role: SharingRole; isAuto: boolean }): Promise<void> {
    // A port that is still open could not be opened again.
    await Promise.allSettled((this.visit?.ends ?? []).map(async (end) => end()));
    // Replacing the visit also tells a download still under way that it is out of date.
    const visit = (this.visit = { merchant: role === 'off' ? '' : (shared(AuthService).currentMerchantIdStr ?? ''), ends: [] });
    const status = role === 'host' ? await this.beHost(visit) : role === 'client' ? await this.beClient(visit, isAuto) : '';
    runInAction(() => {
      this.role = role;
      this.status = status;
    });
  }

  /**
   * Answers the status text. A port that cannot be opened is reported there and not thrown, and no
   * beacons are sent in that case.
   */
  private async beHost(visit: Visit): Promise<string> {
    try {
      const port = await platform.lanServer.open(hostPort);
      visit.ends.push(
        platform.on('lanServer.request', (request) => request.port === port && void this.answer(request, visit)),
        () => platform.lanServer.close(port),
      );
    } catch (error) {
      return S('learning_exchange.host_failed', { error: errorText(error) });
    }
    // Without beacons, clients still find it by a typed address.
    await this.sendBeacons(visit).catch(tellOfSilence);
    return S('learning_exchange.host_ready');
  }

  private async sendBeacons(visit: Visit): Promise<void> {
    const socket = await platform.udp.open(0);
    const send = async (): Promise<void> => {
      const samples = await samplesNow();
      const { name } = await platform.device.network();
      // `hear` reads only `t`, `m` and `name`; model and version are asked for again before
      // anything is fetched.
      const beacon = { t: 'ai_sync_host', m: visit.merchant, name, model: samples.model, v: await samples.currentSyncVersion(), port: hostPort };
      await platform.udp.send(socket, new TextEncoder().encode(JSON.stringify(beacon)), beaconPort);
    };
    // A lost beacon is not reported, as the next follows five seconds later.
    const timer = setInterval(() => void send().catch(() => undefined), beaconEvery);
    // Registered before the first send: if that fails, the timer goes on trying, and both can
    // still be ended.
    visit.ends.push(() => clearInterval(timer), () => platform.udp.close(socket));
    await send();
  }

  /**
   * Failing to open the beacon port is only logged, because a host with a typed address can be
   * reached without it.
   */
  private async beClient(visit: Visit, isAuto: boolean): Promise<string> {
    try {
      const socket = await platform.udp.open(beaconPort);
      visit.ends.push(
        platform.on('udp.data', (datagram) => datagram.socket === socket && this.hear(datagram, visit)),
        () => platform.udp.close(socket),
      );
    } catch (error) {
      tellOfSilence(error);
    }
    if (isAuto) {
      // Counted from the start of the visit, syncs fall due after 15, 180 and 360 seconds, and so
      // on.
      const timers = [setTimeout(() => void this.syncNow(), firstSyncAfter), setInterval(() => void this.syncNow(), syncEvery)];
      // Timeouts and intervals share their ids, so `clearTimeout` ends both.
      visit.ends.push(() => timers.forEach(clearTimeout));
    }
    return S('learning_exchange.client_ready');
  }

  /**
   * Any program may send to this port, so whatever is no beacon of the same merchant is dropped.
   */
  private hear({ data, address }: Datagram, { merchant }: Visit): void {
    const beacon = objectOf(parseJson(new TextDecoder().decode(data)));
    if (beacon?.t !== 'ai_sync_host' || text(beacon.m) !== merchant) return;
    const host = { address, name: text(beacon.name) ?? '' };
    const isKnown = this.hosts.some((known) => known.address === address);
    // With A and B listed, a beacon from A renews it in its place, and one from C is added at the
    // end. Entries stay until `stop`.
    runInAction(() => (this.hosts = isKnown ? this.hosts.map((known) => (known.address === address ? host : known)) : [...this.hosts, host]));
  }

  private async answer(request: LanRequest, { merchant }: Visit): Promise<void> {
    // The first condition matters: without it, an empty header would match an empty merchant.
    const isOurs = merchant && request.headers['x-merchant'] === merchant;
    const answer = isOurs ? await answerTo(request).catch((error: unknown) => ({ status: 500, body: errorText(error) })) : { status: 403, body: 'merchant mismatch' };
    if (answer) await platform.lanServer.answer(request.request, answer).catch(() => undefined);
  }

  private async fetchChanges(visit: Visit, isFull: boolean): Promise<SyncResult> {
    // A typed address wins. Otherwise exactly one host must have been heard; between two the till
    // does not choose.
    const host = setting('ai_sync_host_ip').trim() || (this.hosts.length === 1 && this.hosts[0]!.address);
    if (!host) return refused(S('learning_exchange.no_host'));
    const samples = await samplesNow();
    const ask = (path: string, patience: number, saveTo?: string): Promise<HttpResponse> =>
      platform.http.request({ method: 'GET', url: `http://${host}:${hostPort}/ai-sync/${path}`, headers: { 'x-merchant': visit.merchant }, timeouts: { connect: 5000, receive: patience }, saveTo });
    const info = infoIn(await ask('info', 8000));
    // Samples of different models cannot be compared, so this ends before the download.
    if (info.model_type !== samples.model) return refused(S('learning_exchange.other_model', { theirs: text(info.model_type) ?? '', own: samples.model }));

    const newest = integer(info.version) ?? 0;
    // Version numbers are counted by each host for itself, so another address starts from 0.
    const last = setting('ai_sync_last_host') === host ? setting('ai_sync_last_version') : 0;
    const count = await samples.count();
    // With another model, or after everything was forgotten, nothing is left of what was fetched before.
    const since = isFull || newest < last || !count ? 0 : last;
    // With 5 remembered, a host at 7 is asked for what came after 5, a host at 5 for nothing, and
    // a host at 3 for everything. A `since` of 0 downloads even if the host is at 0 too.
    if (since > 0 && since === newest) {
      await saveSettings({ ai_sync_last_time: localTimeText() });
      return done(S('learning_exchange.up_to_date', { count }));
    }
    const { status } = await ask(`changes?since=${since}`, 60_000, parcel);
    if (status !== 200) return refused(S('learning_exchange.host_refuses', { status }));
    // The download can take long enough for the role or the merchant to change meanwhile.
    if (visit !== this.visit) return refused(S('learning_exchange.no_client'));
    // The file goes whether the goods were taken, refused or unreadable.
    const taken = await samples.applySyncPayload(parcel).finally(() => platform.files.remove(parcel));
    if (!taken) return refused(S('learning_exchange.no_model'));
    shared(LearnedElsewhere).tell(taken.skus);
    // Saved last, so a sync that fails earlier asks for the same changes again. The parcel's own
    // version comes first: the host may have learned more since it answered `info`.
    await saveSettings({ ai_sync_last_version: taken.version ?? newest, ai_sync_last_host: host, ai_sync_last_time: localTimeText() });
    const total = await samples.count();
    return done(taken.skus.length ? S('learning_exchange.done', { count: taken.skus.length, total }) : S('learning_exchange.up_to_date', { count: total }));
  }

  /**
   * Failures end in the log, so callers may leave the promise unawaited, and later steps still get
   * their turn.
   */
  private inTurn(step: () => Promise<void>): Promise<void> {
    return this.turns.take(step).catch((error: unknown) => debugLog(`⚠️ [AI同步] ${errorText(error)}`));
  }
}

const tellOfSilence = (error: unknown): void => debugLog(`⚠️ [AI同步] 局域网广播不可用: ${errorText(error)}`);

/** Null where the answer is given already, part by part. */
async function answerTo({ request, url, address }: LanRequest): Promise<LanAnswer | null> {
  // The base only lets a bare path be parsed; its host name is not used.
  const { pathname, searchParams } = new URL(url, 'http://till');
  const samples = await samplesNow();
  if (pathname === '/ai-sync/info') {
    const [{ name }, feature_dim, version, products] = await Promise.all([platform.device.network(), samples.featureDim(), samples.currentSyncVersion(), samples.count()]);
    return { status: 200, headers: { 'content-type': 'application/json; charset=utf-8' }, body: JSON.stringify({ name, model_type: samples.model, feature_dim, version, products }) };
  }
  if (pathname !== '/ai-sync/changes') return { status: 404 };
  const since = integer(searchParams.get('since')) ?? 0;
  let size = 0;
  await samples.exportChangesSince(since, async (part) => {
    // The answer opens with the first part, so an export that fails before it can still be
    // answered with status 500.
    if (!size) await platform.lanServer.answer(request, { status: 200, headers: { 'content-type': 'application/octet-stream' }, isOpen: true });
    size += part.length;
    return platform.lanServer.append(request, part);
  });
  // Without a part, this ends the answer that was left open.
  await platform.lanServer.append(request);
  debugLog(`✅ [AI同步] ${address} 取走 ${since} 之后的学习数据，${Math.floor(size / 1024)} KB`);
  return null;
}

/**
 * A refused merchant gets a message of its own; `faultOf` turns what is thrown here into the
 * result.
 */
function infoIn({ status, body }: HttpResponse): JsonObject {
  if (status === 403) throw new Error(S('learning_exchange.other_merchant'));
  if (status !== 200) throw new Error(`HTTP ${status}`);
  return JSON.parse(new TextDecoder().decode(body)) as JsonObject;
}

/**
 * Tells a host that cannot be reached from one that accepts the connection but stays silent;
 * everything else keeps its own error text.
 */
function faultOf(error: unknown): SyncResult {
  const code = errorCode(error);
  if (/^(NO_CONNECTION|CONNECTION|CONNECT_TIMEOUT)$/.test(code)) return refused(S('learning_exchange.no_line', { error: errorText(error) }));
  if (/^(SEND|RECEIVE)_TIMEOUT$/.test(code)) return refused(S('learning_exchange.silent'));
  return refused(S('learning_exchange.failed', { error: errorText(error) }));
}
