import { type Icon, IconArrowDown, IconArrowUp, IconPlus, IconTrash } from '@tabler/icons-react';
import { Button, type ButtonProps } from './button.tsx';

type IconButtonProps = Omit<ButtonProps, 'children'> & { label: string };

/** A button without words, a finger wide. The label says what it does to screen readers and under the mouse. */
function IconButton({ icon: Picture, label, className = '', ...button }: IconButtonProps & { icon: Icon }) {
  return (
    <Button
      variant="ghost"
      size="touch"
      aria-label={label}
      title={label}
      className={`px-0 ${className}`}
      {...button}
    >
      <Picture aria-hidden size={20} />
    </Button>
  );
}

/** Stands below a list that is being edited, and gives it one more line. */
export function AddButton({ children, className = 'w-fit', ...button }: ButtonProps) {
  return (
    <Button className={className} {...button}>
      <IconPlus aria-hidden size={18} />
      {children}
    </Button>
  );
}

/** Takes one line out of a list that is being edited. */
export function RemoveButton(button: IconButtonProps) {
  return <IconButton icon={IconTrash} {...button} />;
}

/** Moves the entry at `index` one place up or down. */
export function MoveButtons<Entry>({
  list,
  index,
  up,
  down,
  onChange,
}: {
  list: readonly Entry[];
  index: number;
  up: string;
  down: string;
  onChange: (list: readonly Entry[]) => void;
}) {
  return (
    <>
      <IconButton
        icon={IconArrowUp}
        label={up}
        disabled={index === 0}
        onClick={() => onChange(moveItem(list, index, -1))}
      />
      <IconButton
        icon={IconArrowDown}
        label={down}
        disabled={index === list.length - 1}
        onClick={() => onChange(moveItem(list, index, 1))}
      />
    </>
  );
}

function moveItem<Entry>(list: readonly Entry[], index: number, step: 1 | -1): readonly Entry[] {
  const [moved, neighbour] = [list[index], list[index + step]];
  return moved === undefined || neighbour === undefined
    ? list
    : list.with(index, neighbour).with(index + step, moved);
}
