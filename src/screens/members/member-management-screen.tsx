/*
 * Draws a bar of buttons above a stack of tab pages, with one MembersInSight handed to the views.
 * A click goes through choose, which checks the right first and then either runs the tab's action
 * or opens its view. A view is drawn when first opened and afterwards only hidden by a class, so
 * it stays mounted. The store is attached for as long as the screen is mounted.
 */
import { observer } from 'mobx-react-lite';
import { useContext, useEffect, useState } from 'react';
import { S } from '../../l10n/localization-service';
import type { PosRights } from '../../models/pos-rights';
import { PermissionService } from '../../services/session/permission-service';
import { shared } from '../../utils/registry';
import { tillMessages } from '../../widgets/cart/till-messages';
import { SectionBar, SectionButton } from '../../widgets/kit/section-bar';
import { Wheel } from '../../widgets/kit/wheel';
import { RefreshIcon } from '../../widgets/shell/icons';
import { PageShownContext, usePageShown } from '../../widgets/shell/layers/page-shown';
import styles from './members.module.css';
import { MembersInSight } from './members-in-sight';
import { memberTabs } from './tabs';

/** The shop's members and their terms, tab by tab. What a tab has been given stays there while others are open. */
export const MemberManagementScreen = observer(function MemberManagementScreen() {
  // The initializer runs once per mounted screen. A bare new in the body would build another
  // store, and start another read of the first page, at each render.
  const [members] = useState(() => new MembersInSight());
  const [open, setOpen] = useState(memberTabs[0]!);
  // A Set holds a tab once and in the order of first opening, so choosing it again adds no second
  // page.
  const [opened, setOpened] = useState<ReadonlySet<typeof open>>(new Set([open]));
  // Joined below with tab === open, so a tab that is only hidden is told false even while the
  // screen itself is in sight.
  const isShown = useContext(PageShownContext);
  useEffect(() => members.attach(), [members]);
  usePageShown(members.follow);
  // A tab without a right destructures an empty array: action is undefined and the check is passed
  // over. A tab without a view runs its action and returns early, so the open tab stays open
  // behind it.
  const choose = (tab: typeof open): void => {
    const [action, name] = tab.right ?? [];
    if (action && !mayDo(action)) return tillMessages.noPermission(name!);
    if (!tab.view) return void tab.run?.();
    setOpen(tab);
    setOpened(new Set([...opened, tab]));
  };
  return (
    <div className={styles.page}>
      <SectionBar isEven>
        <SectionButton onClick={members.refresh}>
          {members.isRefreshing ? <Wheel size={18} /> : <RefreshIcon size={18} />}
          {S('member_management.refresh')}
        </SectionButton>
        {memberTabs.map((tab) => (
          <SectionButton key={tab.label} isHere={tab === open} isAction={!tab.view} isForbidden={tab.right && !mayDo(tab.right[0])} onClick={() => choose(tab)}>
            <tab.Icon size={18} />
            {S(tab.label)}
          </SectionButton>
        ))}
      </SectionBar>
      <div className={styles.content}>
        {[...opened].map((tab) => (
          <div key={tab.label} className={tab === open ? styles.tab : styles.hidden}>
            <PageShownContext value={isShown && tab === open}>{tab.view?.(members)}</PageShownContext>
          </div>
        ))}
      </div>
    </div>
  );
});

/**
 * Asked anew both when the buttons are drawn and at the click, so the click goes by the rights of
 * that moment and not by those last drawn.
 */
const mayDo = (action: PosRights['members']): boolean => shared(PermissionService).hasPosPermission('members', action);
