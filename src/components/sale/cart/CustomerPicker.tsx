import Ionicons from '@expo/vector-icons/Ionicons'
import { useEffect, useState } from 'react'
import { FlatList, StyleSheet, View } from 'react-native'

import { AnimatedInput } from '@/components/ui/AnimatedInput'
import { EmptyState } from '@/components/ui/EmptyState'
import { PressableOpacity } from '@/components/ui/PressableOpacity'
import { RotatingLoader } from '@/components/ui/RotatingLoader'
import { ThemedText } from '@/components/ui/ThemedText'
import { Fonts } from '@/constants/Fonts'
import { useCustomers } from '@/hooks/queries/useCustomers'
import { usePalette } from '@/hooks/theme/usePalette'
import { showAlert } from '@/services/platform/device/alert'
import type { CartCustomer } from '@/types/cart'

import { contactLine, customerInitials, fullName, searchCustomers } from './customer-texts'
import { HeaderButton } from '@/components/ui/HeaderButton'

interface CustomerPickerProps {
  onBack: () => void
  onAdd: () => void
  onPick: (customer: CartCustomer) => void
}

/** Names the customer of the sale. */
export function CustomerPicker({ onBack, onAdd, onPick }: CustomerPickerProps) {
  const { placeholderColor } = usePalette()
  const { data: customers = [], isLoading, isFetchedAfterMount, error } = useCustomers()
  const [search, setSearch] = useState('')

  // The failure of an earlier reading is told already.
  const failure = isFetchedAfterMount ? error : null
  useEffect(() => {
    if (!failure) return
    console.error('Error fetching customers:', failure)
    showAlert('Error', 'Failed to fetch customers. Please try again.')
  }, [failure])

  return (
    <View style={styles.picker}>
      <View style={styles.header}>
        <HeaderButton icon="arrow-back" label="Go back" onPress={onBack} />
        <ThemedText accessibilityRole="header" style={styles.title}>
          Customers
        </ThemedText>
        <HeaderButton icon="add" label="Add customer" onPress={onAdd} />
      </View>
      <AnimatedInput
        placeholder="Search customers"
        value={search}
        onChangeText={setSearch}
        leftIcon={<Ionicons name="search" size={18} color={placeholderColor} />}
        rightIcon={
          search ? (
            <PressableOpacity accessibilityLabel="Clear search" hitSlop={12} onPress={() => setSearch('')}>
              <Ionicons name="close-circle" size={20} color={placeholderColor} />
            </PressableOpacity>
          ) : undefined
        }
        borderRadius={12}
        containerStyle={styles.search}
        fieldStyle={styles.searchField}
      />
      {isLoading ? (
        <View style={styles.loading}>
          <RotatingLoader size={24} />
          <ThemedText style={styles.name}>Loading customers...</ThemedText>
        </View>
      ) : (
        <FlatList
          data={searchCustomers(customers, search)}
          keyExtractor={({ id }) => id}
          keyboardShouldPersistTaps="handled"
          renderItem={({ item }) => <CustomerRow customer={item} onPress={() => onPick(item)} />}
          ListEmptyComponent={
            search.trim() ? (
              <EmptyState iconName="people-outline" title={`No customers found matching "${search}"`} />
            ) : (
              <EmptyState
                iconName="people-outline"
                title="No customers found"
                actionLabel="Create your first customer"
                onAction={onAdd}
              />
            )
          }
        />
      )}
    </View>
  )
}

function CustomerRow({ customer, onPress }: { customer: CartCustomer; onPress: () => void }) {
  const { primary, text, borderColor } = usePalette()
  return (
    <PressableOpacity variant="active" onPress={onPress} style={[styles.row, { borderColor }]}>
      <View style={[styles.badge, { backgroundColor: `${primary}18` }]}>
        <ThemedText style={[styles.initials, { color: primary }]}>{customerInitials(customer)}</ThemedText>
      </View>
      <View style={styles.texts}>
        <ThemedText numberOfLines={1} style={styles.name}>
          {fullName(customer)}
        </ThemedText>
        <ThemedText numberOfLines={1} style={[styles.contact, { color: `${text}99` }]}>
          {contactLine(customer)}
        </ThemedText>
      </View>
    </PressableOpacity>
  )
}

const styles = StyleSheet.create({
  picker: { flex: 1 },
  header: { minHeight: 60, flexDirection: 'row', alignItems: 'center', gap: 12, paddingHorizontal: 16 },
  title: { flex: 1, fontSize: 18, lineHeight: 24, fontFamily: Fonts.bold },
  search: { marginHorizontal: 16, marginBottom: 8 },
  searchField: { minHeight: 48 },
  loading: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: 12 },
  row: {
    minHeight: 64,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    paddingVertical: 10,
    paddingHorizontal: 16,
    borderBottomWidth: StyleSheet.hairlineWidth,
  },
  badge: { width: 40, height: 40, alignItems: 'center', justifyContent: 'center', borderRadius: 20 },
  initials: { fontSize: 15, lineHeight: 20, fontFamily: Fonts.bold },
  texts: { flex: 1, gap: 2 },
  name: { fontSize: 16, lineHeight: 21, fontFamily: Fonts.bold },
  contact: { fontSize: 13, lineHeight: 18 },
})
