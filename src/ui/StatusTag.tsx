export interface StatusTagProps {
  tone: 'neutral' | 'brand' | 'warning' | 'success' | 'danger';
  label: string;
}

export function StatusTag({ label }: StatusTagProps) {
  return <span>{label}</span>;
}
