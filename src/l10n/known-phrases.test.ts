import { expect, test } from 'vitest';
import { inOwnWords } from './known-phrases';

test('what is known of a channel’s answer is told in the language of the till, and all else as it was said', () => {
  const cases = [
    ['支付失败', 'phrases.not_paid'],
    ['撤销异常: 网络连接失败，请检查网络', 'phrases.undoing_failed: phrases.no_line_check'],
    ['（嘉联）已撤销', '（嘉联）phrases.undone'],
    // As it stands in a text that runs from right to left.
    ['خاتالىق \u2068网络连接失败\u2069', 'خاتالىق \u2068phrases.no_line\u2069'],
    // Half a sentence in another language would tell nobody anything.
    ['微信支付失败，请重试', '微信支付失败，请重试'],
    ['constructor', 'constructor'],
    ['', ''],
  ] as const;
  for (const [said, told] of cases) expect(inOwnWords(said)).toBe(told);
});
