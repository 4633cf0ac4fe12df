/*
 * Lets the till's scale be set up and shows what it reads. Each control stores its setting; while
 * the scale is enabled, most changes then call `report`, which waits for `TillScale` to open and
 * tells in one message whether a weight arrives. `Reading` watches the same shared scale and shows
 * its state for as long as the card's switch is on.
 */
import { when } from 'mobx';
import { observer } from 'mobx-react-lite';
import { S } from '../../l10n/localization-service';
import { protocolNames } from '../../services/scales/frame-rules';
import { TillScale } from '../../services/scales/till-scale';
import { SettingsService } from '../../services/shell/settings-service';
import { saveSettings, setting } from '../../services/shell/stored-settings';
import { shared } from '../../utils/registry';
import { Dropdown } from '../kit/dropdown';
import { Field } from '../kit/fields';
import { Setting, SettingCard } from '../kit/setting-card';
import { Segments } from '../kit/tabs';
import { ScaleIcon } from '../shell/icons';
import { CenteredToast } from '../shell/messages/centered-toast';
import { baudRates, useSerialPorts } from './serial-ports';
import styles from './till-scale-card.module.css';

/** Those that only a maker's program for another system reads stay out of sight, unless one is chosen. */
const protocols = protocolNames.filter((name) => !['有安(DLL)', '龙飞(DLL)'].includes(name)).map((name) => ({ value: name, label: name.replace('(DLL)', '') }));

/**
 * The names serve both as stored values and as the ends of message keys, such as
 * `settings.scale_fast`, so a new mode needs its texts too.
 */
const modes = ['stable', 'fast'] as const;

/** This one never talks at any other speed. */
const fixedRates: Readonly<Record<string, string>> = { 容大: '19200' };

/** Those that are read by their maker's own program, and called by his name. */
const makers: Readonly<Record<string, 'uan' | 'qihua'>> = { '有安(DLL)': 'uan', '七华(DLL)': 'qihua' };

/** How long a scale that has just been set up may take to tell a weight. */
const patience = 2500;

/** The scale that the till sells by. It only stores: the scale itself follows its settings. */
export const TillScaleCard = observer(function TillScaleCard() {
  const ports = useSerialPorts();
  const isOn = setting('ai_comm_scale_enabled');
  const change = async (changes: Parameters<typeof saveSettings>[0]): Promise<void> => {
    await saveSettings(changes);
    // Asked after saving, so switching the scale on is reported at once, while switching it off,
    // or changing a port while it is off, is not.
    if (setting('ai_comm_scale_enabled')) await report();
  };
  const switchTo = async (value: boolean): Promise<void> => {
    await change({ ai_comm_scale_enabled: value });
    if (!value) CenteredToast.warning(S('settings.scale_off'));
  };
  const changeMode = async (mode: (typeof modes)[number]): Promise<void> => {
    // A tap on the mode already in force must not reopen a working line.
    if (mode === setting('comm_scale_mode')) return;
    await saveSettings({ comm_scale_mode: mode });
    if (!setting('ai_comm_scale_enabled')) return;
    CenteredToast.info(S('settings.scale_switching', { mode: S(`settings.scale_${mode}`) }));
    // Reopened before the report, which would otherwise judge the line as it stood before the
    // change.
    shared(TillScale).reopen();
    await report();
  };
  const changeUnit = async (inJin: boolean): Promise<void> => {
    // Looked up before saving, since the question is how the other setting stood until now.
    const takesOver = inJin && setting('unit_jin_display_enabled');
    await shared(SettingsService).saveBool('ai_scale_unit_jin', inJin);
    if (takesOver) CenteredToast.warning(S('settings.scale_jin_moved'));
  };
  // A protocol with a fixed speed stores both in one save: choosing 容大 also sets 19200. For the
  // others the lookup gives undefined, which spreads to nothing, and the chosen speed stays.
  return (
    <SettingCard icon={<ScaleIcon size={20} />} title={S('settings.ai_comm_scale')} hint={S('settings.ai_comm_scale_desc')} isOn={isOn} onSwitch={switchTo}>
      <Segments choices={modes.map((mode) => ({ value: mode, label: S(`settings.scale_${mode}`) }))} value={setting('comm_scale_mode')} onChange={(mode) => void changeMode(mode)} />
      <div className={styles.fields}>
        <Field label={S('settings.com_port')}>
          <Dropdown label={S('settings.com_port')} choices={ports} value={setting('ai_comm_port')} onChange={(port) => void change({ ai_comm_port: port })} />
        </Field>
        <Field label={S('settings.baud_rate')}>
          <Dropdown label={S('settings.baud_rate')} choices={baudRates} value={setting('ai_comm_baud_rate')} onChange={(rate) => void change({ ai_comm_baud_rate: rate })} />
        </Field>
        <Field label={S('settings.comm_scale_protocol')}>
          <Dropdown
            label={S('settings.comm_scale_protocol')}
            choices={protocols}
            value={setting('ai_comm_protocol')}
            onChange={(name) => void change({ ai_comm_protocol: name, ...(fixedRates[name] && { ai_comm_baud_rate: fixedRates[name] }) })}
          />
        </Field>
      </div>
      <Setting title={S('settings.ai_unit_jin')} isOn={setting('ai_scale_unit_jin')} onSwitch={changeUnit} />
      {isOn && <Reading />}
    </SettingCard>
  );
});

/**
 * Counts the reports begun, across all mounts of the card, so that an older one can tell it has
 * been overtaken.
 */
let reports = 0;

/** A line that stands and says nothing is no scale yet. Only the newest change is told of. */
async function report(): Promise<void> {
  const scale = shared(TillScale);
  const number = ++reports;
  // Opening may take as long as it needs; the time limit starts only afterwards.
  await when(() => !scale.isOpening);
  // Ends at a reading, a fault or a new opening. After 2500 milliseconds `when` rejects, and the
  // catch turns that into an ordinary end, so silence can be reported below.
  await when(() => scale.hasReading || scale.isOpening || scale.fault !== null, { timeout: patience }).catch(() => undefined);
  // If a second change comes while the first report waits, the first holds 1, finds 2 here and
  // says nothing.
  if (number !== reports || scale.isOpening) return;
  const port = setting('ai_comm_port');
  const maker = makers[setting('ai_comm_protocol')];
  // A reading counts before a fault. Protocols listed in `makers` have messages of their own; the
  // rest name the port.
  if (scale.hasReading) CenteredToast.success(maker ? S(`settings.scale_on_${maker}`) : S('settings.scale_on', { port }));
  else if (scale.fault) CenteredToast.error(scale.fault);
  else CenteredToast.warning(maker ? S(`settings.scale_silent_${maker}`) : S('settings.scale_silent', { port }));
}

function openingText(): string {
  const maker = makers[setting('ai_comm_protocol')];
  return maker ? S(`settings.scale_opening_${maker}`) : S('settings.scale_opening', { port: setting('ai_comm_port') });
}

const Reading = observer(function Reading() {
  const { weight, fault, hasReading, isOpening } = shared(TillScale);
  const inJin = setting('ai_scale_unit_jin');
  // Opening is checked first, so that neither a fault nor missing data is shown before the attempt
  // is over.
  if (isOpening) return <p className={styles.missing}>{openingText()}</p>;
  if (!hasReading) return <p className={styles.missing}>{fault ?? S('settings.scale_no_data')}</p>;
  // The weight is in kilograms and a jin is half of one, so 1.25 is shown as 2.500 jin.
  return (
    <p className={styles.weight} dir="ltr">
      {(inJin ? weight * 2 : weight).toFixed(3)} {inJin ? S('common.jin') : 'kg'}
    </p>
  );
});
