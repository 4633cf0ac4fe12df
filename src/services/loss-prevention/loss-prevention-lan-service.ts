import { makeAutoObservable, runInAction } from 'mobx';
import type { DatabaseConnection } from '../../database/connection';
import { database } from '../../database/database-helper';
import { integer, text } from '../../models/read-json';
import { platform } from '../../platform';
import type { Datagram } from '../../platform/udp';
import { debugLog } from '../../utils/debug-logger';
import { errorText } from '../../utils/error-text';
import type { JsonObject } from '../../utils/json';
import { pause } from '../../utils/pause';
import { shared } from '../../utils/registry';
import { Turns } from '../../utils/turns';
import { DeviceService } from '../device/device-service';
import { AuthService } from '../session/auth-service';
import { lastHeard, type OvertimeScope, markTold, readUntold, settleElsewhere, storePrinted, tellAgain, voidElsewhere } from './label-log';
import { labelOf, messagesOf, packed, type Sender, unpacked } from './loss-datagrams';
import { LossPreventionService } from './loss-prevention-service';

export type LossLanRole = 'master' | 'slave';

const port = 19_810;
const roleKey = 'loss_lan_role';
const sinceKey = 'loss_lan_master_since';
/** The merchant, and until when their main till has judged the labels of this one. */
const judgedKey = 'loss_lan_judged_until';

/** All in milliseconds. */
const beaconEvery = 3000;
const tellEvery = 21_000;
const probeFor = 2500;
const silentAfter = 10_000;
const missingAfter = 60_000;
/** What ran out of time since the main till's last look, it may not have judged. */
const looksEvery = 60_000;

/** So many datagrams at once, then a breath: whoever hears them stores each. */
const burst = 50;

interface Master {
  src: string;
  alias: string;
  address: string;
  heardAt: number;
}

interface Session {
  own: Sender;
  socket: number;
  books: DatabaseConnection;
  stopHearing: () => void;
  timers: ReturnType<typeof setInterval>[];
}

const tellOfFault = (error: unknown): void => debugLog(`⚠️ [防损局域网] ${errorText(error)}`);

/** The tills of one merchant share their labels; one of them, the main till, judges for all which are overdue. */
export class LossPreventionLanService {
  role: LossLanRole = 'master';
  master: Master | null = null;
  session: Session | null = null;
  private starting: object | null = null;
  private masterSince = 0;
  /** Before the others have told what was paid for while this till was off, sold goods would seem to be missing. */
  private judgesFrom = 0;
  /** Without a network nothing can be sent: the log tells it once. */
  private isCutOff = false;
  /** One after the other, in the order in which they came. */
  private readonly hearing = new Turns();
  private telling: Promise<unknown> = Promise.resolve();

  constructor() {
    makeAutoObservable<this, 'starting' | 'masterSince' | 'judgesFrom' | 'isCutOff' | 'hearing' | 'telling'>(this, { starting: false, masterSince: false, judgesFrom: false, isCutOff: false, hearing: false, telling: false, overtimeScope: false, isMasterMissing: false }, { deep: false });
  }

  /** With a login. Without a line to the others, this till judges alone. Answers whether it is still wanted by then. */
  async start(): Promise<boolean> {
    if (this.session || this.starting) return false;
    const starting = (this.starting = {});
    const labels = shared(LossPreventionService);
    try {
      const own = { src: await shared(DeviceService).getDeviceCode(), mid: shared(AuthService).currentMerchantIdStr ?? '' };
      const books = await database().database();
      const socket = await platform.udp.open(port);
      if (this.starting !== starting) {
        await platform.udp.close(socket);
        return false;
      }
      const stopHearing = platform.on('udp.data', (datagram) => datagram.socket === socket && this.hear(datagram));
      const timers = [setInterval(() => this.sendBeacon(), beaconEvery), setInterval(() => void this.tellRows(false), tellEvery)];
      const { preferences } = platform;
      const stored = preferences.getString(roleKey);
      // While it looks for a main till, it is none.
      this.masterSince = stored === null ? 0 : (preferences.getInt(sinceKey) ?? 0);
      this.judgesFrom = Date.now() + missingAfter;
      runInAction(() => {
        this.session = { own, socket, books, stopHearing, timers };
        this.role = stored === 'slave' ? 'slave' : 'master';
      });
      labels.onChanged = () => void this.tellRows(true);
      labels.overtimeScope = () => this.overtimeScope;
      labels.judgedUntil = () => this.judgedUntil;
      await this.askAround();
      if (stored === null) await this.probe(starting);
      else if (this.role === 'master') await this.beginMaster(!this.masterSince);
      if (this.starting !== starting) return false;
      debugLog(`✅ [防损局域网] 已启动 (端口 ${port}, 角色 ${this.role === 'master' ? '主机' : '副机'}, 商户 ${own.mid})`);
    } catch (error) {
      if (this.starting !== starting) return false;
      debugLog(`⚠️ [防损局域网] 启动失败，降级为本机独立判定: ${errorText(error)}`);
    }
    this.starting = null;
    return true;
  }

  /** Before another merchant works here. */
  end(): void {
    const { session } = this;
    const labels = shared(LossPreventionService);
    labels.onChanged = null;
    labels.overtimeScope = null;
    labels.judgedUntil = null;
    this.starting = null;
    this.master = null;
    this.session = null;
    if (!session) return;
    session.stopHearing();
    session.timers.forEach(clearInterval);
    void platform.udp.close(session.socket).catch(() => undefined);
  }

  dispose(): void {
    this.starting = null;
    this.session?.stopHearing();
    this.session?.timers.forEach(clearInterval);
    this.session = null;
  }

  get isMasterMissing(): boolean {
    return this.role === 'slave' && !this.isHeardWithin(missingAfter);
  }

  get overtimeScope(): OvertimeScope {
    if (Date.now() < this.judgesFrom) return 'none';
    if (this.role === 'master') return 'all';
    return this.isMasterMissing ? 'ownOnly' : 'none';
  }

  /** Outlasts a restart: what staff have settled at the main till raises no second alarm here once that is off. */
  private get judgedUntil(): number {
    const [merchant, time] = (platform.preferences.getString(judgedKey) ?? '').split(' ');
    return merchant === this.session?.own.mid ? Number(time) : 0;
  }

  /** Refused while another till is the main one. */
  async setRole(role: LossLanRole): Promise<boolean> {
    if (role === 'master' && this.role === 'slave' && !this.isMasterMissing) {
      debugLog(`⚠️ [防损局域网] 已存在主机 ${this.master?.alias}，拒绝设为主机`);
      return false;
    }
    const isChanged = role !== this.role;
    runInAction(() => (this.role = role));
    await platform.preferences.setString(roleKey, role);
    if (role === 'master' && isChanged) await this.beginMaster(true);
    return true;
  }

  private isHeardWithin = (time: number): boolean => !!this.master && Date.now() - this.master.heardAt <= time;

  /** Whoever comes first to a shop is its main till, until staff decide otherwise. */
  private async probe(starting: object): Promise<void> {
    await pause(probeFor);
    if (this.starting !== starting) return;
    if (this.master) await this.becomeSlave();
    else await this.beginMaster(true);
  }

  /** Which till is the main one, and what this one has missed. */
  private async askAround(): Promise<void> {
    const { session } = this;
    if (session) this.send({ t: 'whois', last: await lastHeard(session.books, shared(LossPreventionService).deviceSeq) });
  }

  private async beginMaster(isNew: boolean): Promise<void> {
    if (isNew) {
      this.masterSince = Date.now();
      await platform.preferences.setInt(sinceKey, this.masterSince);
    }
    this.sendBeacon();
  }

  private async becomeSlave(): Promise<void> {
    runInAction(() => (this.role = 'slave'));
    debugLog(`⚠️ [防损局域网] 检测到主机 ${this.master?.alias}，本机自动设为副机`);
    await platform.preferences.setString(roleKey, 'slave');
  }

  private sendBeacon(): void {
    const { deviceAlias, deviceSeq } = shared(LossPreventionService);
    if (this.role === 'master' && this.masterSince) this.send({ t: 'beacon', since: this.masterSince, al: deviceAlias, seq: deviceSeq });
  }

  private send(fields: JsonObject): void {
    if (!this.session) return;
    const { socket, own } = this.session;
    platform.udp.send(socket, packed(fields, own), port).then(
      () => (this.isCutOff = false),
      (error: unknown) => {
        if (!this.isCutOff) debugLog(`⚠️ [防损局域网] 发送失败: ${errorText(error)}`);
        this.isCutOff = true;
      },
    );
  }

  private hear({ data, address }: Datagram): void {
    const { session } = this;
    const message = session && unpacked(data, session.own);
    if (!message) return;
    if (message.t === 'beacon') return this.hearBeacon(message, address);
    if (message.t === 'whois') {
      this.sendBeacon();
      return void this.tellRows(true, { since: integer(message.last) });
    }
    const traceNo = text(message.tno);
    if (!traceNo) return;
    this.hearing.take(() => this.store(session.books, message, traceNo)).catch((error: unknown) => debugLog(`❌ [防损] 影子记录写入失败: ${errorText(error)}`));
  }

  private async store(books: DatabaseConnection, message: JsonObject, traceNo: string): Promise<void> {
    const labels = shared(LossPreventionService);
    await books.transaction('防损局域网', async (txn) => {
      if (message.t === 'print') await storePrinted(txn, labelOf(message, traceNo), { is_mirror: 1 });
      if (message.t === 'void') await voidElsewhere(txn, traceNo);
      if (message.t === 'settle' && (await settleElsewhere(txn, traceNo, integer(message.seq), integer(message.st) ?? Date.now()))) txn.afterCommit(() => labels.onAnomaly?.());
    });
  }

  private hearBeacon(message: JsonObject & { src: string }, address: string): void {
    const { src } = message;
    const isBack = src !== this.master?.src || !this.isHeardWithin(silentAfter);
    runInAction(() => (this.master = { src, alias: text(message.al) ?? '未命名', address, heardAt: Date.now() }));
    if (this.role === 'master') {
      const since = integer(message.since) ?? 0;
      const isOlder = since > 0 && (since < this.masterSince || (since === this.masterSince && src < this.session!.own.src));
      if (isOlder) this.becomeSlave().catch(tellOfFault);
      // It took this till's place while nobody heard from here.
      else if (isBack) this.askAround().catch(tellOfFault);
      if (!isOlder) return;
    }
    const judged = Date.now() - looksEvery;
    // A clock that was set back must not silence the alarms.
    if (Math.abs(judged - this.judgedUntil) >= looksEvery) platform.preferences.setString(judgedKey, `${this.session!.own.mid} ${judged}`).catch(tellOfFault);
    if (isBack) void this.tellRows(true, { since: null });
  }

  /** `isNew`: only what nobody was told yet. `away`: also what a till may have missed that was away. */
  private tellRows(isNew: boolean, away?: { since: number | null }): Promise<unknown> {
    const { session } = this;
    this.telling = this.telling
      .then(async () => {
        if (!session || session !== this.session) return;
        if (away) await tellAgain(session.books, away.since);
        const rows = await readUntold(session.books, isNew);
        for (const [index, row] of rows.entries()) {
          for (const message of messagesOf(row)) this.send(message);
          if (index % burst === burst - 1) await pause(50);
        }
        await markTold(session.books, rows, this.role === 'master' || this.isHeardWithin(silentAfter));
      })
      .catch((error: unknown) => debugLog(`⚠️ [防损局域网] 发送失败: ${errorText(error)}`));
    return this.telling;
  }
}
