import { useThemeStore } from '@/stores/theme.store';
import { pictureOf, type DrawingName } from './drawing-pictures';

/** One large drawing. What stands in each row of a list is a `dishDrawing`. */
export function Drawing({ name, className = '' }: { name: DrawingName; className?: string }) {
  const theme = useThemeStore((state) => state.tampil);
  return <img src={pictureOf(name, theme)} alt="" draggable={false} className={`block ${className}`} />;
}

/** The tiled floor under everything, for the entrance. */
export function TiledFloor({ className = '' }: { className?: string }) {
  const theme = useThemeStore((state) => state.tampil);
  return <div className={className} style={{ backgroundImage: `url("${pictureOf('tegel', theme)}")` }} />;
}
