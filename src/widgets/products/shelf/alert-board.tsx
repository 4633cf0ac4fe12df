/*
 * Shows a dialog with a card for the count of each state, a search box and a table of rows, for
 * whichever alert list it is given. The AlertList holds the filter, the search text and the last
 * answer. The board writes to it and calls load, and the observer wrappers draw again once the
 * answer is there. A touched card goes through choose, while a scan or a submitted search sets the
 * text and loads. Counts and rows come from the same answer, so they change together.
 */
import { TextInput } from '@mantine/core';
import { observer } from 'mobx-react-lite';
import { type ComponentType, type CSSProperties, type ReactNode, useEffect } from 'react';
import { type TableColumn, VirtualTable } from '../../kit/virtual-table';
import { allowSystemKeyboard } from '../../shell/keys/system-keyboard-gate';
import { DialogFrame } from '../../shell/layers/dialog-frame';
import { type IconProps, RefreshIcon, SearchIcon } from '../../shell/icons';
import type { AlertList } from './alert-list';
import styles from './alert-board.module.css';

/**
 * The color must be a six-digit hex value, because colored appends the alpha digits 24 to it:
 * '#FC8181' gives the ground '#FC818124', about 14% opaque. The ink is used as it is, so a CSS
 * variable will do there.
 */
export interface Look {
  label: string;
  /** Of icons and frames. */
  color: string;
  /** Of words and figures, dark enough to be read. */
  ink: string;
  Icon: ComponentType<IconProps>;
}

interface AlertBoardProps<Status extends string, Row> {
  list: AlertList<Status, Row>;
  title: string;
  icon: ReactNode;
  /** Stands before the search. */
  tools?: ReactNode;
  searchHint: string;
  refreshHint: string;
  width: number;
  /** The states in the order of their cards, and the sum of all. */
  looks: Readonly<Record<Status, Look>>;
  total: Look;
  columns: readonly TableColumn<Row>[];
  /** Of a row that is to stand out. */
  tint?: (row: Row) => string | undefined;
  empty: ReactNode;
  onClose: () => void;
}

/** The colour, and a pale ground of it. */
const colored = ({ color, ink }: Look): CSSProperties => ({ '--color': color, '--tone': ink, '--ground': `${color}24` }) as CSSProperties;

/** Counts, and the list behind the count that was touched. */
export const AlertBoard = observer(function AlertBoard<Status extends string, Row extends { id: number }>(props: AlertBoardProps<Status, Row>) {
  const { list, title, icon, tools, searchHint, refreshHint, width, onClose } = props;
  // Loads on opening, and again if another list is passed in. The void matters: React would take a
  // returned promise for a cleanup function.
  useEffect(() => void list.load(), [list]);
  // Receives scanned codes through the scans prop of the frame. The text has to be set before
  // load, which reads it from the list; the chosen card stays in force.
  const search = (code: string): void => {
    list.search = code;
    void list.load();
  };
  const header = (
    <div className={styles.header}>
      {title}
      <div className={styles.tools}>
        {tools}
        <form
          onSubmit={(event) => {
            // Without this the browser would submit the form itself and leave the page. Typing
            // alone changes the text but asks for nothing until the form is submitted.
            event.preventDefault();
            void list.load();
          }}
        >
          <TextInput ref={allowSystemKeyboard} w={260} leftSection={<SearchIcon size={20} />} data-codes placeholder={searchHint} value={list.search} onChange={({ currentTarget }) => (list.search = currentTarget.value)} />
        </form>
        <button type="button" className={styles.refresh} title={refreshHint} aria-label={refreshHint} onClick={() => void list.load()}>
          <RefreshIcon size={24} />
        </button>
      </div>
    </div>
  );
  // The list's load can be handed over bare as onRetry because AlertList binds its methods.
  return (
    <DialogFrame title={header} icon={icon} width={width} onClose={onClose} scans={search}>
      <div className={styles.body}>
        <Cards {...props} />
        <div className={styles.table}>
          <VirtualTable columns={props.columns} rows={list.rows} isLoading={list.loading} error={list.error} onRetry={list.load} empty={<div className={styles.message}>{props.empty}</div>} rowHeight={60} rowColor={props.tint} />
        </div>
      </div>
    </DialogFrame>
  );
});

const Cards = observer(function Cards<Status extends string, Row>({ list, looks, total }: AlertBoardProps<Status, Row>) {
  // A null filter is the card for all states. An unknown count shows '-', but a count of 0 shows
  // as 0, since ?? replaces null and not zero.
  const card = (filter: Status | null, look: Look) => (
    <button type="button" key={look.label} className={styles.card} style={colored(look)} aria-pressed={list.filter === filter} onClick={() => void list.choose(filter)}>
      <look.Icon size={30} />
      {look.label}
      <strong>{list.countOf(filter) ?? '-'}</strong>
    </button>
  );
  // The cards follow the key order of looks, with the sum last.
  return (
    <div className={styles.cards}>
      {Object.entries<Look>(looks).map(([status, look]) => card(status as Status, look))}
      {card(null, total)}
    </div>
  );
});

/** A state in a row. */
export function StatusChip({ look, children }: { look: Look; children: ReactNode }) {
  return (
    <span className={styles.chip} style={colored(look)}>
      <look.Icon size={16} />
      <bdi>{children}</bdi>
    </span>
  );
}
