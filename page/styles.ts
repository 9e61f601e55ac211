// The look: tokens first, then components, then what single rooms add for placing their own things.
import './styles/interface-font.css';
import './styles/tokens.css';
import './styles/base.css';
import './styles/bars.css';
import './styles/desk.css';
import './styles/zen.css';
import './styles/controls.css';
import './styles/panels.css';
import './styles/dialogs.css';
import './styles/library.css';
import './styles/sheet.css';
import './room-styles';
