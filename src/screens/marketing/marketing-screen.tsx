/*
 * Shows the shop's marketing activities as one table or as cards of a single type, and puts an
 * editor in place of either while a draft is open. The component keeps two pieces of state, the
 * chosen tab and the open draft; what fills the content area follows from these and from the
 * latest stored answer. Buttons in the lists call back into the component, which checks the right
 * and makes the draft, while deletion runs in a function outside it. Rights are read twice: when a
 * button is drawn, to grey it, and again when it is tapped.
 */
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { S } from '../../l10n/localization-service';
import type { TextKey } from '../../l10n/text-keys';
import { MarketingActivity } from '../../models/marketing-activity';
import { dateTime } from '../../models/read-json';
import { MarketingActivityService } from '../../services/promotions/marketing-activity-service';
import { getRuleDescription } from '../../services/promotions/rule-description';
import { PermissionService } from '../../services/session/permission-service';
import { localTimeText } from '../../utils/local-time';
import { shared } from '../../utils/registry';
import { tillMessages } from '../../widgets/cart/till-messages';
import { Badge } from '../../widgets/kit/badge';
import { mayBeLost } from '../../widgets/kit/may-be-lost';
import { FailureNotice, Notice } from '../../widgets/kit/notice';
import { SectionBar, SectionButton } from '../../widgets/kit/section-bar';
import { TouchButton } from '../../widgets/kit/touch-button';
import { useStored } from '../../widgets/kit/use-stored';
import { type TableColumn, VirtualTable } from '../../widgets/kit/virtual-table';
import { Wheel } from '../../widgets/kit/wheel';
import { ActivityDraft } from '../../widgets/promotions/activity-draft';
import { ActivityEditor } from '../../widgets/promotions/activity-editor';
import { ListIcon, PlusIcon, RefreshIcon } from '../../widgets/shell/icons';
import { confirm } from '../../widgets/shell/layers/confirm';
import { CenteredToast } from '../../widgets/shell/messages/centered-toast';
import { sameType, typeOf } from './activity-types';
import { MegaphoneIcon } from './icons';
import styles from './marketing-screen.module.css';

/** The shop's offers, all of them or kind by kind, and the editor in their place. */
export const MarketingScreen = observer(function MarketingScreen() {
  // The answer and its error are read from one object, and reload is shared by the refresh button,
  // the failure notice and the step after saving.
  const { latest, reload } = useStored(['promotions'], () => shared(MarketingActivityService).readActivities());
  // Null stands for the table of all activities, any other value for the type whose cards are
  // shown.
  const [tab, setTab] = useState<string | null>(null);
  // While a draft is set it takes the content area, whatever the tab; the tab underneath is kept,
  // so closing the editor returns to it.
  const [editing, setEditing] = useState<ActivityDraft | null>(null);
  // Until there is an answer this is an empty list, so the bar shows no type buttons and the first
  // button shows no number: a length of 0 becomes an empty text.
  const activities = latest.answer ?? [];
  // The type buttons come from the data and not from a fixed list. The set drops repeats and keeps
  // the order of first appearance, and empty types are filtered out: types a, b, a and an empty
  // one give the buttons a and b.
  const types = [...new Set(activities.map(({ type }) => type).filter(Boolean))];
  // Every tab button goes through here, because changing the tab also throws away the open draft.
  const open = async (next: string | null): Promise<void> => {
    // The question is asked only for a draft that has been touched. A refusal returns before
    // either setter runs, so both the tab and the draft stay as they were.
    if (editing?.isTouched && !(await mayBeLost(S('marketing.unsaved')))) return;
    setTab(next);
    setEditing(null);
  };
  // A null activity means a new one. The type is then the one of the open cards, or null when the
  // table asked, which leaves it open in the draft.
  const edit = (activity: MarketingActivity | null, type: string | null): void => {
    // The right follows from the activity: changing an existing one needs edit, a new one needs
    // add. Without it mayDo has already told the user, and no draft is made.
    if (mayDo(activity ? 'edit' : 'add')) setEditing(new ActivityDraft(type, activity));
  };
  const close = (): void => setEditing(null);
  const saved = (): void => {
    // Meanwhile another one may have been opened.
    setEditing((open) => (open === editing ? null : open));
    // Not awaited, so the message appears while the list is still being read again.
    void reload();
    CenteredToast.success(S('marketing.activity_created'));
  };
  // The order of the checks decides what is seen: an open draft first, then the failure or the
  // wheel while there is no answer, then the lists. An error beside an existing answer is not
  // shown here, and the activities stay in view.
  const content = () => {
    // What is being typed outlasts every reload.
    if (editing) return <ActivityEditor draft={editing} onCancel={close} onSaved={saved} />;
    if (!latest.answer) return latest.error ? <FailureNotice error={latest.error} retry={reload} /> : <Wheel size={40} />;
    return tab === null ? <ActivityList activities={activities} edit={edit} /> : <ActivityCards type={tab} activities={activities.filter(({ type }) => sameType(type, tab))} edit={edit} />;
  };
  return (
    <div className={styles.page}>
      <SectionBar>
        <SectionButton onClick={reload}>
          <RefreshIcon size={18} />
          {S('marketing.refresh')}
        </SectionButton>
        <SectionButton isHere={tab === null && !editing} disabled={editing?.isSaving} onClick={() => open(null)}>
          <ListIcon size={18} />
          {S('marketing.activity_list')} {activities.length || ''}
        </SectionButton>
        {types.map((type) => (
          <SectionButton key={type} isHere={tab === type && !editing} disabled={editing?.isSaving} onClick={() => open(type)}>
            <TypeIcon type={type} size={18} />
            {MarketingActivity.typeName(type)} {activities.filter((activity) => activity.type === type).length}
          </SectionButton>
        ))}
      </SectionBar>
      <div className={styles.content}>{content()}</div>
    </div>
  );
});

/**
 * The words for the right that is lacking, handed to the message in mayDo. The keys are also the
 * action names asked of the permission service.
 */
const rights: Readonly<Record<'add' | 'edit' | 'delete', TextKey>> = { add: 'marketing.add_activity', edit: 'marketing.edit', delete: 'marketing.delete' };

/**
 * Asks without telling the user, so it can be called while drawing.
 */
const may = (action: keyof typeof rights): boolean => shared(PermissionService).hasPosPermission('marketing', action);
/**
 * Asks and, when refused, shows the message; the comma then makes the whole expression false. It
 * belongs in tap handlers, since calling it while drawing would show messages.
 */
const mayDo = (action: keyof typeof rights): boolean => may(action) || (tillMessages.noPermission(rights[action]), false);
/** Without the right a button is grey, and says so when it is tapped. */
const greyWithout = (action: keyof typeof rights) => ({ 'aria-disabled': !may(action) || undefined });

/**
 * The right is checked before the question, so nobody confirms a deletion that is then refused. An
 * activity without an id ends here silently, as there is nothing to name to the service.
 */
async function remove({ id, name }: MarketingActivity): Promise<void> {
  if (!mayDo('delete') || id === null) return;
  if (!(await confirm({ title: S('marketing.confirm_delete'), content: S('marketing.confirm_delete_msg', { name }), yes: S('marketing.delete'), no: S('marketing.cancel'), danger: true }))) return;
  // The service answers with success or failure, and each has its own message.
  if (await shared(MarketingActivityService).deleteActivity(id)) CenteredToast.success(S('marketing.activity_deleted'));
  else CenteredToast.error(S('marketing.delete_failed'));
}

interface ActivitiesProps {
  activities: readonly MarketingActivity[];
  /**
   * Null as activity asks for a new one; the type may be null when none has been settled yet.
   */
  edit: (activity: MarketingActivity | null, type: string | null) => void;
}

/**
 * Cuts a time to the minute: a local text of 2030-05-01T09:30:00 becomes 2030-05-01 09:30. A text
 * that cannot be read as a time is shown nearly as stored, with a space for the T and without what
 * follows the first dot. Null or empty gives a dash.
 */
const timeText = (stored: string | null): string => {
  const time = dateTime(stored);
  return time ? localTimeText(time).slice(0, 16).replace('T', ' ') : stored?.replace('T', ' ').split('.')[0] || '-';
};

/**
 * A function and not a constant, because the titles are looked up when it is called and the last
 * column needs the edit callback.
 */
const listColumns = (edit: ActivitiesProps['edit']): readonly TableColumn<MarketingActivity>[] => [
  { key: 'name', title: S('marketing.activity_name'), width: 'minmax(0, 2fr)', cell: ({ name }) => <b>{name}</b> },
  { key: 'type', title: S('marketing.activity_type'), width: 'minmax(180px, 1fr)', cell: ({ type }) => <TypeMark type={type} /> },
  { key: 'status', title: S('marketing.status'), width: '110px', cell: ({ status }) => <Badge color={status === 1 ? 'success' : 'grey'}>{S(status === 1 ? 'marketing.enabled' : 'marketing.disabled')}</Badge> },
  { key: 'start', title: S('marketing.start_time'), width: '164px', cell: ({ startTime }) => <span dir="ltr">{timeText(startTime)}</span> },
  { key: 'end', title: S('marketing.end_time'), width: '164px', cell: ({ endTime }) => <span dir="ltr">{timeText(endTime)}</span> },
  { key: 'actions', title: S('marketing.operation'), width: '200px', cell: (activity) => <Actions activity={activity} edit={edit} /> },
];

/**
 * The capital letter of Icon matters: JSX would take a lower-case name for an HTML tag.
 */
function TypeIcon({ type, size }: { type: string; size: number }) {
  const { Icon } = typeOf(type);
  return <Icon size={size} />;
}

const TypeMark = ({ type }: { type: string }) => (
  <b className={styles.type} style={{ color: typeOf(type).color }}>
    <TypeIcon type={type} size={18} />
    {MarketingActivity.typeName(type)}
  </b>
);

/**
 * Used by both the table and the cards. The grey buttons carry aria-disabled and keep their click
 * handlers, so a tap still reaches mayDo, which explains the refusal.
 */
const Actions = ({ activity, edit }: { activity: MarketingActivity; edit: ActivitiesProps['edit'] }) => (
  <span className={styles.actions}>
    <TouchButton size="small" kind="soft" {...greyWithout('edit')} onClick={() => edit(activity, activity.type)}>
      {S('marketing.edit')}
    </TouchButton>
    <TouchButton size="small" kind="softDanger" {...greyWithout('delete')} onClick={() => remove(activity)}>
      {S('marketing.delete')}
    </TouchButton>
  </span>
);

/**
 * Adding from here passes no type, unlike the cards, since the table mixes all types.
 */
const ActivityList = ({ activities, edit }: ActivitiesProps) => (
  <>
    <header>
      <ListIcon size={28} />
      <h2>{S('marketing.activity_list')}</h2>
      <TouchButton kind="go" size="small" icon={<PlusIcon size={20} />} {...greyWithout('add')} onClick={() => edit(null, null)}>
        {S('marketing.add_activity')}
      </TouchButton>
    </header>
    <div className={styles.table}>
      <VirtualTable
        look="list"
        rowHeight={56}
        columns={listColumns(edit)}
        rows={activities}
        empty={
          <Notice icon={<MegaphoneIcon size={44} />} title={S('marketing.no_activities')}>
            {S('marketing.add_activity_hint')}
          </Notice>
        }
      />
    </div>
  </>
);

/**
 * Expects activities already narrowed to the type. The heading uses that type, while each card
 * takes its colour from its own activity; adding from here presets the type in the draft.
 */
const ActivityCards = ({ type, activities, edit }: ActivitiesProps & { type: string }) => (
  <>
    <header>
      <TypeIcon type={type} size={28} />
      <h2>{MarketingActivity.typeName(type)}</h2>
      <small>{S(typeOf(type).description)}</small>
      <TouchButton kind="go" size="small" icon={<PlusIcon size={20} />} {...greyWithout('add')} onClick={() => edit(null, type)}>
        {S('marketing.add_type_activity', { type: MarketingActivity.typeName(type) })}
      </TouchButton>
    </header>
    {activities.length ? (
      <div className={styles.cards}>
        {activities.map((activity) => (
          <article key={activity.id} style={{ borderTopColor: typeOf(activity.type).color }}>
            <h3 style={{ color: typeOf(activity.type).color }}>
              {activity.name}
              <Badge color={activity.status === 1 ? 'success' : 'grey'}>{S(activity.status === 1 ? 'marketing.in_progress' : 'marketing.stopped')}</Badge>
            </h3>
            <p>{getRuleDescription(activity)}</p>
            <small dir="ltr">
              {timeText(activity.startTime)} ~ {timeText(activity.endTime)}
            </small>
            <Actions activity={activity} edit={edit} />
          </article>
        ))}
      </div>
    ) : (
      <Notice icon={<TypeIcon type={type} size={44} />} title={S('marketing.no_type_activities', { type: MarketingActivity.typeName(type) })}>
        {S('marketing.click_add_hint')}
      </Notice>
    )}
  </>
);
