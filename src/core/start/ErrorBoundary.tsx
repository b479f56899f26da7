import { Component, type ErrorInfo, type ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';

import { Text } from '@/ui/basics/Text';
import { colors, radius, space } from '@/ui/basics/theme';
import { Button } from '@/ui/controls/Button';

interface Props {
  children: ReactNode;
  /** Shown in place of the error card. */
  fallback?: ReactNode;
  onError?: (error: Error) => void;
}

interface State {
  hasError: boolean;
  error: Error | null;
}

/** Shows an error message and a retry button when a screen fails to render. */
export class ErrorBoundary extends Component<Props, State> {
  override state: State = { hasError: false, error: null };

  static getDerivedStateFromError(error: Error): State {
    return { hasError: true, error };
  }

  override componentDidCatch(error: Error, info: ErrorInfo): void {
    console.error('[ErrorBoundary] 捕获到错误:', error);
    console.error('[ErrorBoundary] 错误信息:', info.componentStack);
    this.props.onError?.(error);
  }

  handleReset = () => this.setState({ hasError: false, error: null });

  override render(): ReactNode {
    if (!this.state.hasError) return this.props.children;
    if (this.props.fallback) return this.props.fallback;
    return (
      <View style={styles.page}>
        <View style={styles.card}>
          <Text variant="title" align="center">
            出现错误
          </Text>
          <Text color={colors.textSecondary} align="center">
            {this.state.error?.message || '应用遇到未知错误'}
          </Text>
          <Button label="重试" onPress={this.handleReset} />
        </View>
      </View>
    );
  }
}

const styles = StyleSheet.create({
  page: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    padding: space.l,
    backgroundColor: colors.page,
  },
  card: {
    width: '100%',
    maxWidth: 320,
    gap: space.l,
    padding: space.xl,
    borderRadius: radius.sheet,
    backgroundColor: colors.surface,
  },
});
