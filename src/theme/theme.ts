import { createTheme, type MantineColorsTuple } from '@mantine/core';

const brand: MantineColorsTuple = ['#eef4fb', '#dbe6f4', '#b5cce8', '#8db0dc', '#6b98d1', '#5a8bca', '#4a7fc1', '#3c6dab', '#32609a', '#235288'];

/** One green, one red and one orange: those of `--success`, `--danger` and `--warning`. */
const green: MantineColorsTuple = ['#e8f3e9', '#cfe6d1', '#aad9ae', '#86c98b', '#57a35c', '#3f9146', '#2e7d32', '#27692b', '#1b5e20', '#124516'];
const red: MantineColorsTuple = ['#fdecea', '#fbdcd8', '#f6c0ba', '#f5a09a', '#ea7a73', '#d8504a', '#c62828', '#b02222', '#9b1c1c', '#7d1414'];
const orange: MantineColorsTuple = ['#fff3e5', '#ffe3c7', '#ffcb94', '#ffb469', '#f2913a', '#d96f10', '#b84f00', '#a94a00', '#9a4500', '#7a3600'];

/** What fingers must hit. Every field of the kit is built on `Input` and `InputWrapper`. */
const touched = ['Button', 'Input', 'InputWrapper', 'Checkbox', 'Radio', 'SegmentedControl'];

/**
 * The kit's controls in the sizes and colours of `tokens.css`, which our own style sheets use too: type follows the
 * language of the till, everything else keeps its size.
 */
export const theme = createTheme({
  primaryColor: 'brand',
  primaryShade: 6,
  colors: { brand, green, red, orange },
  defaultRadius: 'md',
  fontFamily: 'system-ui, "Noto Sans SC", "Noto Sans CJK SC", "Microsoft YaHei", "UKIJ Tuz", "Noto Naskh Arabic", sans-serif',
  fontSizes: { xs: 'var(--type-small)', sm: 'var(--type-small)', md: 'var(--type-body)', lg: 'var(--type-large)', xl: 'var(--type-title)' },
  headings: { fontFamily: 'inherit' },
  components: {
    ...Object.fromEntries(touched.map((name) => [name, { defaultProps: { size: 'lg' } }])),
    Switch: { defaultProps: { size: 'lg', color: 'green', withThumbIndicator: false } },
    Popover: { defaultProps: { shadow: 'md' } },
  },
});
