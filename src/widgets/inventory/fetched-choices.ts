import { useEffect, useState } from 'react';
import { S } from '../../l10n/localization-service';
import type { DropdownProps } from '../kit/dropdown';
import { Latest } from '../kit/latest';

export interface FetchedChoices<Row> {
  /** None until the server has told. */
  rows: readonly Row[];
  /** Answers what there is by now. */
  reload: () => Promise<readonly Row[]>;
  /** For the `Dropdown` that lists them: whoever opens it before they have come learns why, and asks again. */
  opening: Pick<DropdownProps<string>, 'onOpen' | 'lastRow'>;
}

const none: readonly never[] = [];

/** What a document lets choose from, read from the server as it opens. For observers. */
export function useFetchedChoices<Row>(read: () => Promise<readonly Row[]>): FetchedChoices<Row> {
  const [list] = useState(() => new Latest<readonly Row[]>(true));
  const [reload] = useState(() => async () => {
    await list.ask(read);
    return list.answer ?? none;
  });
  useEffect(() => {
    void reload();
    return () => list.dispose();
  }, [list, reload]);
  const { answer, isLoading } = list;
  if (answer) return { rows: answer, reload, opening: {} };
  return { rows: none, reload, opening: { lastRow: S(isLoading ? 'common.loading' : 'common.load_failed'), onOpen: () => void (list.isLoading || reload()) } };
}
