/*
 * Draws a row of buttons for the views that the user may open, a search row, and the chosen view
 * below them. Typing changes only the text in the field; a search also copies it, trimmed, to the
 * keyword that the view receives, so a view never sees a half-typed word. Changing the view and
 * refreshing both search for an empty word, so neither carries an old keyword along.
 */
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { S } from '../../l10n/localization-service';
import { BarGap, SearchField, SectionBar, SectionButton } from '../../widgets/kit/section-bar';
import { TouchButton } from '../../widgets/kit/touch-button';
import { RefreshIcon, SearchIcon } from '../../widgets/shell/icons';
import { LazyView } from '../shell/lazy-view';
import styles from './inventory-main-screen.module.css';
import { visibleViews } from './views';

/** Stocktakes, purchases, suppliers and the back office's wholesale: one view at a time, all with the same search. */
export const InventoryMainScreen = observer(function InventoryMainScreen() {
  const [chosen, choose] = useState('wholesale');
  const [text, setText] = useState('');
  const [keyword, setKeyword] = useState('');
  const [readings, setReadings] = useState(0);
  const views = visibleViews();
  // Without the right to "wholesale" the first permitted view opens, although chosen still says
  // "wholesale". With no right at all the list is empty, open is undefined, and the no-permission
  // text takes the place of the view.
  const open = views.find(({ key }) => key === chosen) ?? views[0];
  const search = (word: string): void => {
    setText(word);
    setKeyword(word.trim());
  };
  const refresh = (): void => {
    search('');
    // The count is part of the key of LazyView: going from "wholesale 0" to "wholesale 1" makes
    // React drop the mounted view and mount a new one, even when the keyword was empty already.
    setReadings(readings + 1);
  };
  return (
    <div className={styles.page}>
      <SectionBar>
        {views.map(({ key, label }) => (
          <SectionButton
            key={key}
            isHere={key === open?.key}
            onClick={() => {
              choose(key);
              search('');
            }}
          >
            {S(label)}
          </SectionButton>
        ))}
      </SectionBar>
      <SectionBar>
        <SearchField value={text} placeholder={S('inventory.search_hint')} onChange={setText} onSearch={search} />
        <BarGap />
        <TouchButton kind="primary" size="small" icon={<SearchIcon size={20} />} onClick={() => search(text)}>
          {S('common.search')}
        </TouchButton>
        <TouchButton size="small" aria-label={S('common.refresh')} icon={<RefreshIcon size={20} />} onClick={refresh} />
      </SectionBar>
      {open ? <LazyView key={`${open.key} ${readings}`} load={open.load} args={{ keyword }} /> : <p className={styles.nothing}>{S('common.no_permission')}</p>}
    </div>
  );
});
