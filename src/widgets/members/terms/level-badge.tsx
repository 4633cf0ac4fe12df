import type { MemberLevel } from '../../../models/member-level';
import styles from './level-badge.module.css';

const colors: Readonly<Record<string, string>> = { diamond: '#9333ea', gold: '#eab308', silver: '#6b7280', bronze: '#cd7f32' };

export const levelColor = ({ levelCode }: Pick<MemberLevel, 'levelCode'>): string => colors[(levelCode ?? '').toLowerCase()] ?? '#3b82f6';

/** The first character of a level's name, in the colour that its code gives it. */
export const LevelBadge = ({ level }: { level: MemberLevel }) => (
  <span className={styles.badge} style={{ background: levelColor(level) }} aria-hidden>
    {[...level.levelName][0] ?? '?'}
  </span>
);
