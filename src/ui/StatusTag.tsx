import './statusTag.css';

interface StatusTagProps {
  tone: 'neutral' | 'brand' | 'warning' | 'success' | 'danger';
  label: string;
}

export function StatusTag({ tone, label }: StatusTagProps) {
  return (
    <span className="vq-stag" data-tone={tone} title={label}>
      {label}
    </span>
  );
}
