/*
 * Draws the maintenance panel: two gauges on top, then the categories, then a card for each tool
 * of the chosen category. The state lives in one `MaintenanceTools` object made with the dialog;
 * the components read it as observers and call `run` or set `category` on it. A card shows what
 * `stateOf` answers for its tool: nothing yet, a wheel while it runs, or the outcome. The button
 * for the database is no category, but closes the dialog and goes to another page.
 */
import { observer } from 'mobx-react-lite';
import { type ComponentType, useEffect, useState } from 'react';
import { S } from '../../l10n/localization-service';
import type { TextKey } from '../../l10n/text-keys';
import type { MaintenanceResult } from '../../services/maintenance/maintenance-service';
import { TouchButton } from '../kit/touch-button';
import { Wheel } from '../kit/wheel';
import { DialogFrame } from '../shell/layers/dialog-frame';
import { BroomIcon, CheckCircleIcon, ErrorIcon, ToolIcon, type IconProps } from '../shell/icons';
import { type DialogProps, navigator } from '../shell/layers/navigator';
import { MaintenanceTools, type Tool, type ToolCategory } from './maintenance-tools';
import styles from './maintenance-tools-dialog.module.css';
import { CheckListIcon, FileIcon, HealthIcon, MemoryIcon, SpeedIcon, StorageIcon } from './tool-icons';

const categories: readonly { id: ToolCategory; label: TextKey; Icon: ComponentType<IconProps> }[] = [
  { id: 'fix', label: 'maintenance.fix', Icon: ToolIcon },
  { id: 'check', label: 'maintenance.check', Icon: CheckListIcon },
];

/**
 * Keyed by the tool ids, so a tool added to `ToolId` does not compile until it has a look here.
 * The colours must stay in the form of six hex digits, because `ToolCard` appends two more to
 * them.
 */
const looks: Readonly<Record<Tool['id'], { color: string; Icon: ComponentType<IconProps> }>> = {
  clean_junk: { color: '#ef6c00', Icon: BroomIcon },
  release_mem: { color: '#7e57c2', Icon: MemoryIcon },
  db_check: { color: '#2e7d32', Icon: HealthIcon },
  storage_info: { color: '#1976d2', Icon: StorageIcon },
  memory_info: { color: '#00838f', Icon: SpeedIcon },
  logs_info: { color: '#5d6d7e', Icon: FileIcon },
};

/** With which a shop looks after its own till. */
export const MaintenanceToolsDialog = observer(function MaintenanceToolsDialog({ close }: DialogProps<void>) {
  const [panel] = useState(() => new MaintenanceTools());
  // `void` makes the effect return undefined; React would otherwise be handed a promise where it
  // expects a cleanup function.
  useEffect(() => void panel.loadOverview(), [panel]);
  const openDatabase = () => {
    // The dialog closes first, so that it does not stay open over the page that is pushed.
    close();
    void navigator().push('/database_debug');
  };
  return (
    <DialogFrame title={S('shell.maintenance')} icon={<ToolIcon size={28} />} width={1760}>
      <div className={styles.panel}>
        <div className={styles.overview}>
          <Gauge label={S('maintenance.free_space')} Icon={StorageIcon} gauge={panel.disk} />
          <Gauge label={S('maintenance.memory')} Icon={MemoryIcon} gauge={panel.memory} />
        </div>
        <nav className={styles.categories}>
          {categories.map(({ id, label, Icon }) => (
            <button key={id} type="button" aria-pressed={id === panel.category} onClick={() => (panel.category = id)}>
              <Icon size={22} />
              {S(label)}
            </button>
          ))}
          <button type="button" className={styles.database} onClick={openDatabase}>
            <StorageIcon size={22} />
            {S('maintenance.database')}
          </button>
        </nav>
        <div className={styles.tools}>
          {panel.tools.map((tool) => (
            <ToolCard key={tool.id} tool={tool} panel={panel} />
          ))}
        </div>
      </div>
    </DialogFrame>
  );
});

/**
 * Null means not read yet: the gauge then says so and keeps the good colour, as `low` cannot be
 * known. The component needs no observer, because the dialog reads `panel.disk` and `panel.memory`
 * in its own render and passes new objects down.
 */
function Gauge({ label, Icon, gauge }: { label: string; Icon: ComponentType<IconProps>; gauge: MaintenanceTools['disk'] }) {
  return (
    <div className={gauge?.low ? styles.low : styles.good}>
      <Icon size={28} />
      <small>{label}</small>
      <strong>{gauge?.text ?? S('maintenance.reading')}</strong>
    </div>
  );
}

const ToolCard = observer(function ToolCard({ tool, panel }: { tool: Tool; panel: MaintenanceTools }) {
  // The icon's background is the same colour with "1a" added as its alpha, 26 of 255 or about a
  // tenth: "#ef6c00" becomes "#ef6c001a".
  const { color, Icon } = looks[tool.id];
  // One value carries three cases: undefined before the first run, the string 'running', or a
  // finished result. `Outcome` therefore has to be kept from the string, which has no `ok` or
  // `details`. A new run replaces the earlier result with the wheel.
  const state = panel.stateOf(tool);
  const running = state === 'running';
  return (
    <section className={styles.card}>
      <h3>
        <span style={{ color, background: `${color}1a` }}><Icon size={24} /></span>
        {S(`maintenance.${tool.id}`)}
      </h3>
      <p>{S(`maintenance.${tool.id}_text`)}</p>
      <div className={styles.outcome}>
        {running && (
          <div className={styles.busy} style={{ color }}>
            <Wheel size={20} />
            {S(tool.busy ?? 'maintenance.busy')}
          </div>
        )}
        {state && !running && <Outcome result={state} />}
      </div>
      <TouchButton wide disabled={running} style={running ? undefined : { background: color, color: '#fff' }} onClick={() => void panel.run(tool)}>
        {S(running ? 'maintenance.running' : 'maintenance.run')}
      </TouchButton>
    </section>
  );
});

/**
 * Failed and successful runs take the same path, as a run that throws has already been turned into
 * a result with `ok` false by the panel.
 */
function Outcome({ result: { ok, message, details } }: { result: MaintenanceResult }) {
  return (
    <>
      <div className={ok ? styles.good : styles.low}>
        {ok ? <CheckCircleIcon size={20} /> : <ErrorIcon size={20} />}
        {message}
      </div>
      {details.map((detail) => (
        <div key={detail}>· {detail}</div>
      ))}
    </>
  );
}
