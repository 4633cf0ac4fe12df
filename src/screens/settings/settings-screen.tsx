/*
 * Shows a bar with the permitted sections and the content of the open one below it. LazyView is
 * keyed by the section, so a change mounts it anew; otherwise it would go on showing the view it
 * had loaded before.
 */
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { S } from '../../l10n/localization-service';
import { SectionBar, SectionButton } from '../../widgets/kit/section-bar';
import { LazyView } from '../shell/lazy-view';
import { visibleSections } from './sections';
import styles from './settings-screen.module.css';

/** How this till works, section by section. A page of the main frame, and a view of the wholesale till. */
export const SettingsScreen = observer(function SettingsScreen() {
  // Holds the wish, which need not be among the permitted sections.
  const [chosen, choose] = useState('other');
  const sections = visibleSections();
  // Without the right to 'other' the first permitted section opens. With no sections at all this
  // is undefined, and the content stays empty.
  const open = sections.find(({ key }) => key === chosen) ?? sections[0];
  return (
    <div className={styles.page}>
      <div className={styles.sections}>
        <SectionBar isEven>
          {sections.map(({ key, label }) => (
            <SectionButton key={key} isHere={key === open?.key} onClick={() => choose(key)}>
              {S(label)}
            </SectionButton>
          ))}
        </SectionBar>
      </div>
      <div className={styles.content}>{open && <LazyView key={open.key} load={open.load} />}</div>
    </div>
  );
});
