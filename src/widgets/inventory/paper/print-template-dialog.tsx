import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { S } from '../../../l10n/localization-service';
import { documentKinds, type DocumentType } from '../../../services/inventory/document-kinds';
import type { PaperLayout } from '../../../services/inventory/print-templates';
import { Dropdown } from '../../kit/dropdown';
import { TextField } from '../../kit/fields';
import { FailureNotice } from '../../kit/notice';
import { Segments } from '../../kit/tabs';
import { Tick } from '../../kit/tick';
import { TouchButton } from '../../kit/touch-button';
import { Wheel } from '../../kit/wheel';
import { CheckIcon, PrinterIcon, UndoIcon } from '../../shell/icons';
import { DialogFrame } from '../../shell/layers/dialog-frame';
import { ask, type DialogProps } from '../../shell/layers/navigator';
import { ToastUtils } from '../../shell/messages/toast-utils';
import styles from './print-template-dialog.module.css';
import { sampleContent } from './sample-content';
import { Sheet } from './sheet';
import { margins, TemplateDraft } from './template-draft';

export const editPrintTemplate = (type: DocumentType): Promise<void> => ask(PrintTemplateDialog, { type });

const sizes = [
  { value: 'A4', label: 'A4' },
  { value: 'A5', label: 'A5' },
  { value: '80mm', label: '80mm热敏纸' },
];

const aligns = [
  { value: 'left', label: '居左' },
  { value: 'center', label: '居中' },
  { value: 'right', label: '居右' },
];

const layouts = [
  { value: 'horizontal', label: '水平' },
  { value: 'vertical', label: '垂直' },
];

const marginNames = { marginTop: '上边距', marginBottom: '下边距', marginLeft: '左边距', marginRight: '右边距' } as const;

/** How the shop prints one kind of document, beside a sample that follows every change. */
const PrintTemplateDialog = observer(function PrintTemplateDialog({ type, close }: { type: DocumentType } & DialogProps<void>) {
  const [draft] = useState(() => new TemplateDraft(type));
  useEffect(() => void draft.load(), [draft]);
  const { template, error, canSave, isSaving } = draft;
  const save = async (): Promise<void> => {
    if (!(await draft.save())) return ToastUtils.error('模板保存失败');
    ToastUtils.success('模板保存成功');
    close();
  };
  const reset = (): void => {
    draft.reset();
    ToastUtils.info('已恢复默认设置');
  };
  const actions = (
    <>
      <TouchButton icon={<UndoIcon size={20} />} disabled={isSaving} onClick={reset}>
        恢复默认
      </TouchButton>
      <TouchButton onClick={() => close()}>{S('common.cancel')}</TouchButton>
      <TouchButton kind="go" icon={<CheckIcon size={20} />} disabled={!canSave && !isSaving} busy={isSaving} onClick={save}>
        保存模板
      </TouchButton>
    </>
  );
  return (
    <DialogFrame title={`打印模板设置 - ${documentKinds[type].name}`} icon={<PrinterIcon />} width={900} height={700} actions={actions} onClose={() => close()}>
      {error !== null && <FailureNotice error={error} retry={draft.load} />}
      {!template && error === null && (
        <div className={styles.wheel} aria-busy>
          <Wheel size={40} />
        </div>
      )}
      {template && (
        <div className={styles.halves}>
          <fieldset className={styles.settings} disabled={isSaving}>
            <Settings draft={draft} layout={template} />
          </fieldset>
          <div className={styles.preview}>
            <h3>预览</h3>
            <div className={styles.paper} style={{ padding: Math.max(template.paper.marginTop, 0) }}>
              <Sheet layout={template} content={sampleContent(type)} />
            </div>
          </div>
        </div>
      )}
    </DialogFrame>
  );
});

const Settings = observer(function Settings({ draft, layout }: { draft: TemplateDraft; layout: PaperLayout }) {
  const { set, typed } = draft;
  const { paper, title, header, orderInfo, table, footer } = layout;
  return (
    <>
      <h3>纸张设置</h3>
      <section>
        <div className={styles.row}>
          <span>纸张大小：</span>
          <Dropdown width={180} label="纸张大小" choices={sizes} value={paper.size} onChange={(size) => set('paper', { size })} />
        </div>
        <div className={styles.pair}>
          {margins.map((margin) => (
            <TextField key={margin} label={`${marginNames[margin]}：`} suffix="mm" inputMode="decimal" value={typed?.[margin] ?? ''} onChange={(text) => draft.typeMargin(margin, text)} />
          ))}
        </div>
      </section>
      <h3>标题设置</h3>
      <section>
        <TextField label="标题文字" value={title.text} onChange={(text) => set('title', { text })} />
        <Slide label="字号" unit="px" value={title.fontSize} from={16} to={48} step={2} onChange={(fontSize) => set('title', { fontSize })} />
        <div className={styles.row}>
          <span>对齐：</span>
          <Segments label="对齐" choices={aligns} value={title.align} onChange={(align) => set('title', { align })} />
        </div>
      </section>
      <h3>表头设置</h3>
      <section>
        <TickRow label="显示商户信息" isOn={header.showMerchantInfo} onTick={(showMerchantInfo) => set('header', { showMerchantInfo })} />
        <TextField label="自定义文字" value={header.customText} onChange={(customText) => set('header', { customText })} />
      </section>
      <h3>单据信息设置</h3>
      <section>
        <TickRow label="显示商户信息" isOn={orderInfo.showMerchantInfo} onTick={(showMerchantInfo) => set('orderInfo', { showMerchantInfo })} />
        <div className={styles.row}>
          <span>布局方式：</span>
          <Segments label="布局方式" choices={layouts} value={orderInfo.layout} onChange={(layout) => set('orderInfo', { layout })} />
        </div>
      </section>
      <h3>表格设置</h3>
      <section>
        <Slide label="字号" unit="px" value={table.fontSize} from={10} to={20} step={1} onChange={(fontSize) => set('table', { fontSize })} />
        <Slide label="宽度" unit="%" value={table.width} from={50} to={100} step={5} onChange={(width) => set('table', { width })} />
        <div className={styles.pair}>
          <TickRow label="显示边框" isOn={table.showBorder} onTick={(showBorder) => set('table', { showBorder })} />
          <TickRow label="显示单位列" isOn={table.showUnit} onTick={(showUnit) => set('table', { showUnit })} />
        </div>
      </section>
      <h3>表尾设置</h3>
      <section>
        <div className={styles.pair}>
          <TickRow label="显示商户信息" isOn={footer.showMerchant} onTick={(showMerchant) => set('footer', { showMerchant })} />
          <TickRow label="显示打印时间" isOn={footer.showPrintTime} onTick={(showPrintTime) => set('footer', { showPrintTime })} />
          <TickRow label="显示发货人签名栏" isOn={footer.showShipper} onTick={(showShipper) => set('footer', { showShipper })} />
          <TickRow label="显示收货人签名栏" isOn={footer.showReceiver} onTick={(showReceiver) => set('footer', { showReceiver })} />
        </div>
        <TextField label="自定义文字1" value={footer.customText1} onChange={(customText1) => set('footer', { customText1 })} />
        <TextField label="自定义文字2" value={footer.customText2} onChange={(customText2) => set('footer', { customText2 })} />
        <TextField label="自定义文字3" value={footer.customText3} onChange={(customText3) => set('footer', { customText3 })} />
      </section>
    </>
  );
});

const TickRow = ({ label, isOn, onTick }: { label: string; isOn: boolean; onTick: (isOn: boolean) => void }) => (
  <button type="button" role="checkbox" aria-checked={isOn} className={styles.tick} onClick={() => onTick(!isOn)}>
    <Tick isOn={isOn} />
    {label}
  </button>
);

interface SlideProps {
  label: string;
  unit: string;
  value: number;
  from: number;
  to: number;
  step: number;
  onChange: (value: number) => void;
}

const Slide = ({ label, unit, value, from, to, step, onChange }: SlideProps) => (
  <label className={styles.row}>
    <span>{label}：</span>
    <input type="range" min={from} max={to} step={step} value={value} onChange={({ target }) => onChange(Number(target.value))} />
    <b>
      {value}
      {unit}
    </b>
  </label>
);
