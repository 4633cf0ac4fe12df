import { createTheme, type MantineColorsTuple } from '@mantine/core';

const brand: MantineColorsTuple = ['#eef4fb', '#dbe6f4', '#b5cce8', '#8db0dc', '#6b98d1', '#5a8bca', '#4a7fc1', '#3c6dab', '#32609a', '#235288'];

/** What fingers must hit. Every field of the kit is built on `Input` and `InputWrapper`. */
const touched = ['Button', 'Input', 'InputWrapper', 'Switch', 'Checkbox', 'Radio', 'SegmentedControl'];

/**
 * Text sizes are given in plain rem and follow the language of the till; everything else keeps its size.
 * In style sheets of our own the same holds: rem for type, px for the rest.
 */
export const theme = createTheme({
  primaryColor: 'brand',
  primaryShade: 6,
  colors: { brand },
  defaultRadius: 'md',
  fontFamily: 'system-ui, "Noto Sans SC", "Noto Sans CJK SC", "Microsoft YaHei", "UKIJ Tuz", "Noto Naskh Arabic", sans-serif',
  fontSizes: { xs: '0.75rem', sm: '0.875rem', md: '1rem', lg: '1.125rem', xl: '1.25rem' },
  headings: { fontFamily: 'inherit' },
  components: {
    ...Object.fromEntries(touched.map((name) => [name, { defaultProps: { size: 'lg' } }])),
    Popover: { defaultProps: { shadow: 'md' } },
  },
});
