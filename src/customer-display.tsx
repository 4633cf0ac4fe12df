/*
 * Loads the customer display's theme, then shows the window that uses it.
 */
import './theme/customer-display.css';
import { showWindow } from './widgets/displays/customer/show-window';

showWindow();
