import '@mantine/dates/styles.css';
import 'dayjs/locale/ug-cn';
import 'dayjs/locale/zh-cn';
import { DatePickerInput, type DatePickerInputProps } from '@mantine/dates';
import dayjs from 'dayjs';
import { observer } from 'mobx-react-lite';
import { type AppLanguage, LocalizationService } from '../../l10n/localization-service';
import { shared } from '../../utils/registry';

/** Months and days in the till's languages; the library's own style comes with them. */
const calendars: Readonly<Record<AppLanguage['code'], Pick<DatePickerInputProps, 'locale' | 'monthLabelFormat'>>> = {
  zh: { locale: 'zh-cn', monthLabelFormat: 'YYYY年M月' },
  en: { locale: 'en' },
  ug: { locale: 'ug-cn' },
};

export const calendarWords = () => calendars[shared(LocalizationService).currentLanguage.code];

/** Once a day was picked the cursor stands where it was before. */
export const cursorBack = { returnFocus: true };

interface DayPickerProps extends Omit<DatePickerInputProps, 'value' | 'onChange'> {
  value: Date | null;
  onPick: (midnight: Date) => void;
}

/** A day up to today. */
export const DayPicker = observer(function DayPicker({ value, onPick, ...look }: DayPickerProps) {
  return (
    <DatePickerInput
      w={96}
      value={value}
      valueFormat="MM-DD"
      minDate="2024-01-01"
      maxDate={new Date()}
      popoverProps={cursorBack}
      {...calendarWords()}
      onChange={(day) => day && onPick(dayjs(day).toDate())}
      {...look}
    />
  );
});
