/*
 * Shows the members page by page in a table beside the search panel, with buttons in each row for
 * the common actions. The screen width decides twice: how figures are laid out, and whether some
 * columns are dropped altogether. A tap on a row opens the member, so the cell with the buttons
 * keeps its own taps from reaching the row. The work itself is done by the member actions and the
 * adjust dialog.
 */
import { Menu } from '@mantine/core';
import { useMediaQuery } from '@mantine/hooks';
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { S } from '../../l10n/localization-service';
import type { Member } from '../../models/member';
import { ListFrame } from '../../widgets/kit/list-frame';
import { Notice } from '../../widgets/kit/notice';
import { ServerPager } from '../../widgets/kit/pager';
import { TouchButton } from '../../widgets/kit/touch-button';
import type { TableColumn } from '../../widgets/kit/virtual-table';
import { showMemberAdjustDialog } from '../../widgets/members/adjust/member-adjust-dialog';
import { UserIcon } from '../../widgets/shell/icons';
import { openMember, registerFace, removeMember, switchMember } from './member-actions';
import { figures, level, photo, validity, who } from './member-cells';
import { MemberSearchPanel } from './member-search-panel';
import styles from './members.module.css';
import type { ListedMember, MembersInSight } from './members-in-sight';

/** What a narrow screen leaves to the page of the member. */
const besides = new Set(['photo', 'parts', 'spent']);

/** All members beside the panel that finds one of them. */
export const MemberList = observer(function MemberList({ members }: { members: MembersInSight }) {
  // The list is shared with the search panel's owner object, so rows and paging are not copied
  // into state here.
  const { list } = members;
  // Reading the query at the first render, and not in an effect, keeps the table from being drawn
  // in one layout and then at once in another.
  const isWide = useMediaQuery('(min-width: 1800px)', undefined, { getInitialValueInEffect: false }) ?? false;
  // Between 1200 and 1799 pixels neither query matches: the figures are stacked, but no column is
  // left out. Below 1200 the photo, the split of the balance and the spending go.
  const isNarrow = useMediaQuery('(max-width: 1199px)', undefined, { getInitialValueInEffect: false }) ?? false;
  // Made anew at each render, so titles and layout follow the current language and width. The
  // order here is the order on screen.
  const columns = [photo(), who(), level(), ...figures(isWide), ...validity(isWide), actions()];
  return (
    <div className={styles.columns}>
      <ListFrame
        list={list}
        columns={isNarrow ? columns.filter(({ key }) => !besides.has(key)) : columns}
        rowHeight={88}
        onRowClick={(member) => void openMember(member)}
        empty={<Notice icon={<UserIcon size={44} />} title={S('member_management.no_members')} />}
        pager={<ServerPager list={list} place={<bdi>{`${list.page} / ${list.pageCount}`}</bdi>} />}
      />
      <MemberSearchPanel members={members} />
    </div>
  );
});

/**
 * Kept here and not with the other cells, because it is tied to the actions of this list.
 */
const actions = (): TableColumn<ListedMember> => ({
  key: 'actions',
  title: S('member_management.operation'),
  width: '194px',
  // Colour and words of the first button both follow the status, and show what a tap will do, not
  // what the member is now.
  cell: (member) => (
    // A tap between two buttons opens nobody.
    <span className={styles.actions} onClick={(event) => event.stopPropagation()}>
      <TouchButton kind={member.status === 1 ? 'softWarning' : 'soft'} size="small" onClick={() => switchMember(member)}>
        {S(member.status === 1 ? 'member_management.disable_btn' : 'member_management.enable_btn')}
      </TouchButton>
      <TouchButton kind="softDanger" size="small" onClick={() => removeMember(member)}>
        {S('member_management.delete')}
      </TouchButton>
      <More member={member} />
    </span>
  ),
});

/** The menu is made once it is wanted: a page has twenty of these. */
function More({ member }: { member: Member }) {
  // Each row has its own state, so opening one menu does not draw the others again.
  const [isOpen, setOpen] = useState(false);
  // The same button serves alone and as the menu's anchor, so the row looks alike in both cases. A
  // tap turns the state over.
  const button = (
    <TouchButton size="small" aria-haspopup="menu" onClick={() => setOpen(!isOpen)}>
      {S('member_management.more_btn')}
    </TouchButton>
  );
  // Closed, there is just the button, and none of the menu's parts are mounted.
  if (!isOpen) return button;
  // Always opened, since it exists only while the state says so; closing sets the state and takes
  // it away. The overlay is fully transparent and lies over the page, so a tap outside closes the
  // menu without reaching a row.
  return (
    <Menu opened onClose={() => setOpen(false)} position="bottom-end" withOverlay overlayProps={{ backgroundOpacity: 0 }} classNames={{ item: styles.entry }}>
      <Menu.Target>{button}</Menu.Target>
      <Menu.Dropdown>
        <Menu.Item onClick={() => void showMemberAdjustDialog(member, 'points')}>{S('member_management.adjust_points')}</Menu.Item>
        <Menu.Item onClick={() => void showMemberAdjustDialog(member, 'principal')}>{S('member_management.adjust_principal')}</Menu.Item>
        <Menu.Item onClick={() => void showMemberAdjustDialog(member, 'gift')}>{S('member_management.adjust_gift')}</Menu.Item>
        <Menu.Item onClick={() => void registerFace(member)}>{S('member_management.face_register_btn')}</Menu.Item>
      </Menu.Dropdown>
    </Menu>
  );
}
