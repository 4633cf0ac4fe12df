import { icon } from '../shell/icons';

export const PackageIcon = icon(<path d="M4 7.5 12 3.5l8 4v9l-8 4-8-4ZM4 7.5l8 4 8-4M12 11.5v9M8 5.5l8 4" />);
export const CloudIcon = icon(<path d="M7 18.5a4.5 4.5 0 0 1-.6-9A6 6 0 0 1 18 10.3a4.1 4.1 0 0 1-.8 8.2Z" />);
