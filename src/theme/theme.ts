import { createTheme, type MantineColorsTuple } from '@mantine/core';

const brand: MantineColorsTuple = ['#eef4fb', '#dbe6f4', '#b5cce8', '#8db0dc', '#6b98d1', '#5a8bca', '#4a7fc1', '#3c6dab', '#32609a', '#235288'];

/** The one green: that of `--success`. */
const green: MantineColorsTuple = ['#e8f3e9', '#cfe6d1', '#aad9ae', '#86c98b', '#57a35c', '#3f9146', '#2e7d32', '#27692b', '#1b5e20', '#124516'];

/** What fingers must hit. Every field of the kit is built on `Input` and `InputWrapper`. */
const touched = ['Button', 'Input', 'InputWrapper', 'Switch', 'Checkbox', 'Radio', 'SegmentedControl'];

/**
 * The kit's controls in the sizes and colours of `tokens.css`, which our own style sheets use too: type follows the
 * language of the till, everything else keeps its size.
 */
export const theme = createTheme({
  primaryColor: 'brand',
  primaryShade: 6,
  colors: { brand, green },
  defaultRadius: 'md',
  fontFamily: 'system-ui, "Noto Sans SC", "Noto Sans CJK SC", "Microsoft YaHei", "UKIJ Tuz", "Noto Naskh Arabic", sans-serif',
  fontSizes: { xs: 'var(--type-small)', sm: 'var(--type-small)', md: 'var(--type-body)', lg: 'var(--type-large)', xl: 'var(--type-title)' },
  headings: { fontFamily: 'inherit' },
  components: {
    ...Object.fromEntries(touched.map((name) => [name, { defaultProps: { size: 'lg' } }])),
    Popover: { defaultProps: { shadow: 'md' } },
  },
});
