import { ActionIcon, Loader } from '@mantine/core';
import { observer } from 'mobx-react-lite';
import { type ReactNode, useEffect, useState } from 'react';
import { BackIcon, CheckCircleIcon, icon, RefreshIcon, WarningIcon } from '../../widgets/shell/icons';
import { MessageBar } from '../../widgets/shell/messages/message-bar';
import { ask, navigator } from '../../widgets/shell/layers/navigator';
import { DatabaseLocationDialog } from './database-location-dialog';
import { DatabaseDebugState } from './database-debug-state';
import { type DatabaseReport, databasePath, diagnose, percentage, reportStatements } from './database-report';
import styles from './database-debug-screen.module.css';

const FolderIcon = icon(<path d="M3 6.5V19h18V8.5h-9l-2-2.5H3Z" />);
const OnwardIcon = icon(<path d="m9 5 7 7-7 7" />);

/** Shows whoever supports a shop what the till's own data holds. It changes nothing. */
export const DatabaseDebugScreen = observer(function DatabaseDebugScreen() {
  const [{ report, status, load }] = useState(() => new DatabaseDebugState());
  useEffect(() => void load(), [load]);

  return (
    <main className={styles.screen} dir="ltr">
      <header className={styles.bar}>
        <ActionIcon variant="subtle" size="xl" color="white" aria-label="返回" onClick={() => navigator().pop()}><BackIcon size={26} /></ActionIcon>
        <h1>数据库调试工具</h1>
        <ActionIcon variant="subtle" size="xl" color="white" title="数据库位置" onClick={() => void showLocation()}><FolderIcon size={26} /></ActionIcon>
        <ActionIcon variant="subtle" size="xl" color="white" title="刷新" onClick={() => void load()}><RefreshIcon size={26} /></ActionIcon>
      </header>
      {status === null ? (
        <Loader className={styles.loader} />
      ) : (
        <div className={styles.cards}>
          <Card title="数据库状态"><p className={styles.text}>{status}</p></Card>
          <Report report={report} />
        </div>
      )}
    </main>
  );
});

async function showLocation(): Promise<void> {
  try {
    await ask(DatabaseLocationDialog, { path: await databasePath() });
  } catch (error) {
    MessageBar.show(`获取数据库路径失败: ${String(error)}`, { kind: 'error' });
  }
}

function Card({ title, mark, outcome, children }: { title: string; mark?: ReactNode; outcome?: 'good' | 'fair'; children?: ReactNode }) {
  return (
    <section className={styles.card} data-outcome={outcome}>
      <h2>{title}{mark}</h2>
      {children}
    </section>
  );
}

const good = 'var(--success)';
const fair = 'var(--warning)';
const bad = 'var(--danger)';
const plain = 'var(--mantine-color-brand-6)';

const done = <span className={styles.mark} style={{ color: good }}><CheckCircleIcon size={22} /></span>;
const attention = <span className={styles.mark} style={{ color: fair }}><WarningIcon size={22} /></span>;

function Report({ report }: { report: DatabaseReport }) {
  const { counts, categories, products } = report;
  const unfiled = products.filter(({ category_id: category }) => category === null);
  const share = (count: number): string => `${count} (${percentage(count, counts.products)}%)`;
  const names = new Map(categories.map(({ id, category_name: name }) => [id, name || '(无名称)']));
  const categoryOf = (id: number | null): string => (id === null ? '未分类' : (names.get(id) ?? `分类ID:${id} (不存在)`));
  return (
    <>
      <Card title="SQL查询统计">
        <Figure label="总商品数" value={counts.products} color={plain} />
        <Figure label="├─ 已关联分类" value={share(counts.filed)} color={counts.filed === counts.products ? good : fair} />
        <Figure label="└─ 未关联分类" value={share(counts.unfiled)} color={counts.unfiled ? bad : good} />
        <hr />
        <Figure label="总分类数" value={counts.categories} color={plain} />
        <Figure label="├─ 启用的分类" value={counts.enabled} color={good} />
        <Figure label="├─ 空分类（无商品）" value={counts.empty} color={counts.empty ? fair : good} />
        <Figure label="└─ 有商品的分类" value={counts.categories - counts.empty} color={good} />
        <details>
          <summary>查看SQL查询语句</summary>
          <pre className={styles.statements}>{reportStatements(report.merchantId)}</pre>
        </details>
      </Card>
      <Card title={`分类列表 (${categories.length} 个)`}>
        {!categories.length && <p className={styles.problem}>{'⚠️ 没有分类数据！\n可能原因：\n1. 数据未同步\n2. 商户ID不匹配\n3. status字段不为1'}</p>}
        {categories.map(({ id, category_name: name, status, sort_order: order, product_count: count }) => (
          <Row key={id} id={id} color={status === 1 ? good : undefined} name={name} mark={count ? done : attention}>
            ID: {id} | 排序: {order} | 状态: {status === 1 ? '启用' : '停用'} | 商品数: {count}
          </Row>
        ))}
      </Card>
      <Card title="商品列表 (前20个)">
        {!products.length && <p className={styles.problem}>⚠️ 没有商品数据！</p>}
        {products.slice(0, 20).map(({ id, product_name: name, category_id: category, retail_price: price }) => (
          <Row key={id} id={id} color={category === null ? undefined : plain} name={name} mark={category === null && attention}>
            分类: {categoryOf(category)} | 价格: ¥{price ?? 0}
          </Row>
        ))}
      </Card>
      <Card title={`未分类商品 (${unfiled.length} 个)`} mark={unfiled.length ? attention : done}>
        <p className={unfiled.length ? styles.text : styles.good}>{unfiled.length ? '以下商品未关联分类，需要在后端系统中为它们设置分类：' : '✅ 所有商品都已关联分类！'}</p>
        {unfiled.slice(0, 10).map(({ id, product_name: name, barcode, retail_price: price }) => (
          <Row key={id} id={id} name={name} mark={<OnwardIcon />}>
            条码: {barcode ?? '无条码'} | 价格: ¥{price ?? 0}
          </Row>
        ))}
        {unfiled.length > 10 && <p className={styles.text}>...还有 {unfiled.length - 10} 个商品未分类</p>}
      </Card>
      <Diagnostics report={report} />
    </>
  );
}

function Diagnostics({ report }: { report: DatabaseReport }) {
  const { problems, suggestions } = diagnose(report);
  if (!problems.length) return <Card title="✅ 诊断结果：一切正常" outcome="good" />;
  const list = (lines: readonly string[]): string => lines.map((line) => `  ${line}`).join('\n');
  return (
    <Card title="⚠️ 发现问题" outcome="fair">
      <p className={styles.text}>{`问题列表:\n${list(problems)}\n\n建议:\n${list(suggestions)}`}</p>
    </Card>
  );
}

function Figure({ label, value, color }: { label: string; value: ReactNode; color: string }) {
  return (
    <div className={styles.figure} data-part={/^[├└]/.test(label) || undefined}>
      {label}
      <strong style={{ color }}>{value}</strong>
    </div>
  );
}

function Row({ id, color = 'var(--ink-soft)', name, mark, children }: { id: number; color?: string; name: string | null; mark?: ReactNode; children: ReactNode }) {
  return (
    <div className={styles.row}>
      <span className={styles.badge} style={{ background: color }}>{id}</span>
      <div>
        <strong>{name || '(无名称)'}</strong>
        <small>{children}</small>
      </div>
      {mark}
    </div>
  );
}
