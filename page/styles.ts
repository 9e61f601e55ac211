// The look: tokens first, then components, then what single rooms add for placing their own things.
import './styles/interface-font.css';
import './styles/tokens.css';
import './styles/components.css';
import './room-styles';
